#include "tests/support/main_loop.h"
#include "tests/support/random_input.h"
#include "tests/zuradev/ui/text/buffer/buffer_test.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/file_buffer_source.h"

namespace
{

using namespace std::string_literals;

struct Snapshot
{
    std::wstring text;
    SelectionSet carets{ { 0, 0 } };
    int version = 0; // another one after every edit
};

// A history as a list of whole snapshots: what each step returns to.
struct Model
{
    struct Step
    {
        Snapshot before;
        bool modifying;
        bool isReload = false;
        std::vector<Step> undoneBefore = {}; // what undoing a reload brings back, unless there are later edits to redo

        bool isOwnEdit() const { return modifying && !isReload; }
    };

    static bool hasModifying(const std::vector<Step>& steps) { return std::ranges::any_of(steps, &Step::modifying); }

    void record(const Snapshot& before, bool merged)
    {
        const bool modifying = before.version != now.version;
        if (merged)
            done.back().modifying |= modifying;
        else
            done.push_back({ before, modifying });

        if (modifying)
            forgetRedo();
        else if (!undone.empty())
            parked += !merged;
    }

    void forgetRedo()
    {
        undone.clear();
        parked = 0;
    }

    void dropParked()
    {
        done.resize(done.size() - std::exchange(parked, 0));
        glueMark = std::min(glueMark, std::ssize(done));
    }

    // Answers whether the text changed.
    bool step(std::vector<Step>& from, std::vector<Step>& to)
    {
        if (from.empty())
            return false;
        const Step step = std::move(from.back());
        from.pop_back();
        to.push_back({ std::exchange(now, step.before), step.modifying, step.isReload });
        if (hasModifying(step.undoneBefore) && std::ranges::none_of(to, &Step::isOwnEdit))
            to = step.undoneBefore;
        if (glueMark > std::ssize(done))
            glueMark = -1;
        return step.modifying;
    }

    void glue()
    {
        if (glueMark >= 0 && parked > 0)
            forgetRedo();
        for (; glueMark >= 0 && std::ssize(done) > glueMark + 1; done.pop_back())
        {
            Step& joined = done[done.size() - 2];
            joined.modifying |= done.back().modifying;
            joined.isReload = false;
            joined.undoneBefore.clear();
        }
        glueMark = -1;
    }

    Snapshot now;
    std::vector<Step> done;
    size_t parked = 0; // of the last that are done
    std::vector<Step> undone;
    ptrdiff_t glueMark = -1;
};

// A file that others write, without a disk.
struct MemorySource : FileBufferSource
{
    struct Sink : OutStream
    {
        void write(const unsigned char*, size_t) override {}
        bool finish() override { return true; }
        std::string failure() const override { return ""; }
    };

    MemorySource() : FileBufferSource(L"/no/such/file", FileEncoding::Undefined) {}
    ForeignChange noteChange() override { return ForeignChange::None; }
    std::unique_ptr<OutStream> write() override { return std::make_unique<Sink>(); }
};

class RandomHistory : public BufferTest
{
protected:
    RandomHistory() { begin_reading_files(); }

    void edit(int depth)
    {
        static const std::wstring texts[] = { L"", L"a", L"\n", L"/* é", L"\xD800 */\n", std::wstring(70, 'x') };
        const SelectionSet carets = selection->selectionSet();
        for (size_t i = carets.size(); i-- > 0;)
        {
            const int64_t at = std::min(carets[i].b, buffer->size());
            if (const int64_t count = std::min<int64_t>(at, random.below(120)); count > 0 && random.one_in(2))
            {
                buffer->eraseCharacters({ at, at - count });
                model.now.text.erase(at - count, count);
            }
            else
            {
                const std::wstring& text = random.pick(texts);
                buffer->insertCharacters(at, text);
                model.now.text.insert(at, text);
            }
        }
        model.now.version = ++versions;

        if (depth < 2 && random.one_in(3))
        {
            buffer->beginAction("nested");
            edit(depth + 1);
            buffer->endAction(random.one_in(2), random.one_in(2));
        }
    }

    void placeCarets()
    {
        SelectionSet& carets = selection->autoSelectionSet();
        carets.clear();
        for (size_t count = 1 + random.below(4); count-- > 0;)
        {
            const int64_t at = int64_t(random.below(model.now.text.size() + 1));
            carets.add({ at, at });
        }
    }

    // Whether it merges depends on the clock, so the model is told; it checks that merging was allowed.
    void runCommand(bool edits, const std::string& command)
    {
        const Snapshot before = model.now;
        const bool mayMerge = lastIsOpen && buffer->lastCommand().command.substr(0, 5) == command.substr(0, 5);
        lastIsOpen = !random.one_in(3);

        buffer->beginAction(command);
        edits ? edit(0) : placeCarets();
        buffer->endAction(lastIsOpen, false);
        model.now.carets = selection->selectionSet();
        if (!edits && model.now.carets == before.carets)
        {
            lastIsOpen = false;
            return;
        }
        const bool merged = buffer->lastCommand() != CommandHistoryEntry{ command, 1 };
        EXPECT_TRUE(mayMerge || !merged);
        model.record(before, merged);
    }

    void predict()
    {
        const Model before = model;
        const bool wasOpen = std::exchange(lastIsOpen, false);
        buffer->beginPredicting();
        model.forgetRedo();
        for (size_t count = random.below(3); count-- > 0;)
        {
            runCommand(true, typing("x"));
            if (random.one_in(8))
                save();
        }

        if (random.one_in(4))
            runCommand(true, "other"); // which ends it
        else if (random.one_in(2))
        {
            buffer->rollbackPrediction();
            model = before;
            lastIsOpen = wasOpen;
            return;
        }
        buffer->commitPrediction();
        if (history().size() == model.done.size())
            return;
        EXPECT_TRUE(wasOpen);
        const auto first = model.done.begin() + std::ssize(before.done);
        first[-1].modifying = true;
        model.done.erase(first);
    }

    void save()
    {
        buffer->save();
        savedVersion = model.now.version;
        lastIsOpen = false;
    }

    void reload()
    {
        std::wstring text = model.now.text;
        std::ranges::replace(text, wchar_t(0xD800), L'?'); // which no file can hold
        text.erase(random.below(text.size() + 1), random.below(20));
        text.insert(random.below(text.size() + 1), random.pick(std::array{ L"", L"new\n", L"x" }));

        const Snapshot before = model.now;
        static_cast<MemorySource&>(*buffer->source()).setContents(toUtf8(text));
        buffer->revert();
        ASSERT_TRUE(run_until([&] { return !buffer->isReading(); }));
        lastIsOpen = false;
        if (text != before.text)
        {
            model.now = { text, selection->selectionSet(), ++versions };
            const bool isFirstText = before.text.empty() && model.done.empty() && model.undone.empty();
            std::vector<Model::Step> undone = model.undone;
            model.record(before, false);
            model.done.back().isReload = true;
            model.done.back().undoneBefore = std::move(undone);
            if (isFirstText)
                model.done.clear();
        }
        savedVersion = model.now.version;
    }

    void travel(std::vector<Model::Step>& from, std::vector<Model::Step>& to)
    {
        model.dropParked();
        while (Model::hasModifying(from) && !model.step(from, to))
            continue;
    }

    void act()
    {
        switch (random.below(15))
        {
        case 0: buffer->undo(); return travel(model.done, model.undone);
        case 1: buffer->redo(); return travel(model.undone, model.done);
        case 2:
        case 3:
            buffer->softUndo();
            if (model.parked > 0)
                model.forgetRedo();
            model.step(model.done, model.undone);
            break;
        case 4:
            buffer->softRedo();
            model.dropParked();
            model.step(model.undone, model.done);
            break;
        case 5:
            buffer->markUndoGroupsForGluing();
            model.glueMark = std::ssize(model.done);
            break;
        case 6: buffer->glueMarkedUndoGroups(); return model.glue();
        case 7: return save();
        case 8: return predict();
        case 9: return reload();
        default:
            return runCommand(random.one_in(2), random.pick(std::array{ "usual"s, "usual"s, "other"s, typing("x") }));
        }
    }

    random_input random;
    Model model;
    int versions = 0;
    int savedVersion = 0;
    bool lastIsOpen = false;
};

} // namespace

TEST_F(RandomHistory, AgreesWithAListOfSnapshots)
{
    do
    {
        start(L"");
        buffer->associate(std::make_unique<MemorySource>());
        ASSERT_TRUE(run_until([&] { return !buffer->isReading(); }));
        model = {};
        savedVersion = 0;
        lastIsOpen = false;
        for (int step = 0; step < 200; ++step)
        {
            act();
            ASSERT_EQ(buffer->str(), model.now.text);
            ASSERT_EQ(selection->selectionSet(), model.now.carets);
            ASSERT_EQ(buffer->isDirty(), model.now.version != savedVersion);
            ASSERT_EQ(history().size(), model.done.size());
            ASSERT_EQ(buffer->canUndo(), Model::hasModifying(model.done));
            ASSERT_EQ(buffer->canRedo(), Model::hasModifying(model.undone));
            ASSERT_EQ(buffer->canSoftRedo(), !model.undone.empty());
        }
        buffer->storage().check();
    } while (random.has_time());
}
