#include "tests/zuradev/ui/text/editing/editing_table.h"
#include "tests/zuradev/ui/text/lexer/grammar_xml.h"
#include "zuradev/ui/text/editing/selection_expansion.h"
#include "zuradev/ui/text/editing/tags.h"

namespace
{

class Tags : public testing::Test
{
protected:
    static std::string markup()
    {
        using namespace grammar_xml;
        return grammar("text.xml",
                       match("</?", "punctuation.definition.tag.begin") + match(">", "punctuation.definition.tag.end"));
    }

    engine_fixture engine;
    const std::string options = "{'syntax': '" + engine.add_grammar("Markup.tmLanguage", markup()) + "'}";
};

TEST_F(Tags, AreClosedAndSelected)
{
    const Operation out = expandSelectionToTag;
    expectEdits(
        {
            { "<a x='1'><b>t</b><c/>u|", { closeTag }, "<a x='1'><b>t</b><c/>u</a>|" },
            { "<a>s|t<b>u|v", { closeTag }, "<a>s</a>|t<b>u</b>|v" },
            { "text|", { closeTag }, "text|" },
            { "<a>s <b>t|u</b> v</a>", { out }, "<a>s <b>«tu»</b> v</a>" },
            { "<a>s <b>t|u</b> v</a>", { out, out }, "<a>s «<b>tu</b>» v</a>" },
            { "<a>s <b>t|u</b> v</a>", { out, out, out }, "<a>«s <b>tu</b> v»</a>" },
            { "<a><b>t|u</b></a>", { out, out, out }, "«<a><b>tu</b></a>»" },
            { "<a>r«s <b>t»u</b></a>", { out }, "<a>r«s <b>t»u</b></a>" },
            { "te«x»t", { out }, "te«x»t" },
        },
        options);
}

TEST_F(Tags, FoldTheirAttributes)
{
    const std::string expected = "<a« x='1'»><b« y»/><c /><d>t</d></a>";
    view_fixture f(expected, options);
    foldTagAttributes(f.view);
    EXPECT_EQ((marked_text{ f.buffer->str(), f.view->foldedRegions() }.str()), expected);
}

} // namespace
