#include "tests/zuradev/ui/text/token/storage_test.h"

#include "zuradev/ui/text/lexer/lex.h"
#include "zuradev/ui/text/syntax/new_syntax.h"

namespace
{

constexpr char codeGrammarXml[] = R"(<plist><dict>
<key>name</key><string>Code</string>
<key>scopeName</key><string>source.x</string>
<key>patterns</key><array>
  <dict><key>name</key><string>comment.block</string>
        <key>begin</key><string>/\*</string><key>end</key><string>\*/</string></dict>
  <dict><key>name</key><string>comment.line</string>
        <key>begin</key><string>#</string><key>end</key><string>$</string></dict>
  <dict><key>name</key><string>string.quoted</string>
        <key>begin</key><string>"</string><key>end</key><string>"</string>
        <key>captures</key><dict><key>0</key><dict><key>name</key><string>punctuation</string></dict></dict></dict>
  <dict><key>name</key><string>string.unquoted</string>
        <key>begin</key><string>&lt;&lt;([AB])</string><key>end</key><string>^\1</string></dict>
  <dict><key>name</key><string>meta.block</string>
        <key>begin</key><string>\{</string><key>end</key><string>\}</string>
        <key>patterns</key><array><dict><key>include</key><string>$self</string></dict></array></dict>
  <dict><key>name</key><string>keyword</string><key>match</key><string>\bif\b</string></dict>
</array></dict></plist>)";

std::vector<TokenInfo> lexAfresh(const SP<NewSyntax>& syntax, std::wstring_view text)
{
    std::vector<TokenInfo> infos;
    LexerState* state = realisedLexer(syntax).initialState();
    lock_guard guard(syntax->mutex);
    while (!text.empty())
    {
        std::wstring_view line = text.substr(0, std::min(text.find('\n'), text.size()) + 1);
        state = lex(state, line, infos);
        text.remove_prefix(line.size());
    }
    return infos;
}

} // namespace

StorageTest::Services::Services()
{
    init_process_locale();
    StylerManager::startup();
    add_grammar("Code", codeGrammarXml);
}

void StorageTest::setText(zevur::usubstring text)
{
    storage.clear();
    storage.insertCharacters(0, text);
}

Texts StorageTest::tokenTexts() const
{
    std::vector<zevur::usubstring> views;
    storage.dumpTokenStrings(views);
    Texts texts;
    for (zevur::usubstring view : views)
        texts.push_back(view.str());
    return texts;
}

testing::AssertionResult StorageTest::isLexed(const std::wstring& text, int64_t upTo) const
{
    storage.check();
    if (storage.characters() != text)
        return testing::AssertionFailure() << "the text differs";

    auto token = storage.tokens().begin();
    for (const TokenInfo& info : lexAfresh(storage.syntax(), text))
    {
        for (const wchar_t* at = info.begin; at < info.end; at += token->length(), ++token)
        {
            if (at - text.data() > upTo)
                return testing::AssertionSuccess();

            auto next = std::next(token);
            bool mayBeCut =
                info.text().size() > Token::maxLength || (!next.atEnd() && next->inTail() > token->inTail());
            bool endsWell = mayBeCut ? at + token->length() <= info.end : at + token->length() == info.end;
            if (!endsWell || token->scope() != info.scope || (!token->inTail() && token->state() != info.state))
                return testing::AssertionFailure()
                       << "at " << at - text.data() << " is '" << token->text() << "' in " << token->scope()
                       << "instead of '" << info.text() << "' in " << info.scope;
        }
    }
    return testing::AssertionSuccess();
}

std::wstring repeated(std::wstring_view text, size_t count)
{
    std::wstring result;
    while (count-- > 0)
        result += text;
    return result;
}
