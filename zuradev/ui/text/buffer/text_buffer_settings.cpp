#include "ui/settings/setting_or.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/spelling/dictionary_manager.h"

namespace
{

constexpr wchar_t defaultDictionary[] = L"Packages/Language - English/en_US.dic";

SP<SpellChecker> spellCheckerFor(const settings& layer)
{
    if (!setting_or(layer, "spell_check", false) || !DictionaryManager::alive())
        return {};
    return DictionaryManager::instance()->findSpellChecker(
        setting_or<std::wstring>(layer, "dictionary", defaultDictionary));
}

} // namespace

void TextBuffer::apply(SP<settings> layer)
{
    options.apply(*layer);
    storage_->spellChecker(spellCheckerFor(*layer));

    LineEnding ending = LineEnding::Unix;
    lineEndingFromDescription(setting_or<std::wstring>(*layer, "default_line_ending"), ending);
    if (format.lineEndingIsDefault)
        format.lineEnding = ending;
}

void TextBuffer::writeSessionOptions(SP<settings> session) const
{
    set_child(session->values, "buffer_size", size());
    set_child(session->values, "line_ending", lineEndingDescription(lineEnding()));
    if (!name.empty())
        set_child(session->values, "name", name);
    if (readOnly)
        set_child(session->values, "read_only", true);
    if (scratch)
        set_child(session->values, "scratch", true);
}

void TextBuffer::readSessionOptions(SP<settings> session)
{
    name = setting_or(*session, "name", name);
    scratch = setting_or(*session, "scratch", false);
    addFileLoadedCallback(
        nullptr, [this, session] { postLoadReadSessionOptions(*session); }, false);
}

void TextBuffer::updateWordSpelling()
{
    if (isReading())
        link.noteSpellingChanged();
    storage_->updateWordSpelling();
}

void TextBuffer::postLoadReadSessionOptions(const settings& session)
{
    if (size() != setting_or<int64_t>(session, "buffer_size", 0))
        return;
    readOnly = setting_or(session, "read_only", false);
}
