#include "tests/zuradev/ui/text/buffer/buffer_test.h"

#include "base/process_locale.h"
#include "ui/model/command.h"
#include "zuradev/ui/text/style/styler_manager.h"

BufferTest::Services::Services()
{
    init_process_locale();
    StylerManager::startup();
}

BufferTest::Services::~Services()
{
    StylerManager::shutdown();
}

void BufferTest::start(zevur::usubstring text)
{
    buffer = make_sp<TextBuffer>(text);
    selection = buffer->addSelection();
    buffer->addModifiedCallback(this, [this] { heard += 'm'; });
    buffer->addSelectionModifiedCallback(this, [this] { heard += 's'; });
    heard.clear();
}

void BufferTest::type(std::string_view characters)
{
    for (char c : characters)
    {
        buffer->beginAction(typing({ c }));
        for (size_t i = 0; i < selection->selectionSet().size(); ++i)
            buffer->insertCharacters(selection->selectionSet()[i].b, std::wstring(1, c));
        buffer->endAction(true, false);
    }
}

void BufferTest::moveTo(int64_t position)
{
    buffer->beginAction("move");
    selection->autoSelectionSet() = SelectionSet({ position, position });
    buffer->endAction(true, false);
}

std::vector<std::string> BufferTest::history() const
{
    std::vector<std::string> commands;
    for (int index = 0; buffer->commandHistory(index, false).count > 0; --index)
    {
        const auto [command, count] = buffer->commandHistory(index, false);
        commands.insert(commands.begin(), count == 1 ? command : command + " x" + std::to_string(count));
    }
    return commands;
}

std::string typing(const std::string& characters)
{
    return make_command_string("insert", value_map{ { "characters", characters } });
}
