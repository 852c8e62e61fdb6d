#include "application/overlay/symbols.h"

#include "base/log.h"
#include "base/unicode.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/scope/meta_info.h"
#include "zuradev/ui/text/util/regex_util.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

const InternedString key_show = global_key_table().lookup("showInSymbolList");
const InternedString key_transformation = global_key_table().lookup("symbolTransformation");

using transform_list = std::vector<RegexData>;

struct symbol_rules
{
    selector_set included;
    selector_set excluded;
    std::vector<const plist_dict*> settings; // of each included selector
};

bool is_on(const boost::any& flag)
{
    if (const bool* truth = boost::any_cast<bool>(&flag))
        return *truth;
    if (const int* number = boost::any_cast<int>(&flag))
        return *number != 0;
    const const_substring* text = boost::any_cast<const_substring>(&flag);
    return text && *text != "0";
}

symbol_rules read_rules()
{
    symbol_rules rules;
    for (const auto& [selector, settings] : MetaInfoManager::instance()->preferences())
    {
        const boost::any* flag = findValue(settings, key_show);
        if (!flag)
            continue;
        (is_on(*flag) ? rules.included : rules.excluded).add_selector(toUtf8(selector).c_str());
        if (is_on(*flag))
            rules.settings.push_back(&settings);
    }
    return rules;
}

transform_list read_transforms(const plist_dict& settings)
try
{
    transform_list transforms;
    if (const auto* text = boost::any_cast<const_substring>(findValue(settings, key_transformation)))
        parseRegexes(fromUtf8(*text), transforms);
    return transforms;
}
catch (const std::runtime_error& failure)
{
    log_helper() << "regex error: " << failure.what();
    return {};
}

std::wstring transformed(const std::wstring& text, const transform_list& transforms)
try
{
    std::wstring name = text;
    for (const RegexData& transform : transforms)
        name = boost::regex_replace(name, transform.regex, transform.format, transform.flags);
    return name;
}
catch (const std::runtime_error& failure)
{
    log_helper() << "regex error: " << failure.what();
    return text;
}

} // namespace

std::vector<std::pair<SelectionRegion, std::string>> get_symbols(const SP<TextBufferView>& view)
{
    const symbol_rules rules = read_rules();
    std::vector<std::pair<SelectionRegion, int>> places;
    view->buffer()->findByScopes(rules.included, rules.excluded, places);

    // Only the patterns of this document's languages are compiled.
    std::vector<std::optional<transform_list>> transforms(rules.settings.size());
    std::vector<std::pair<SelectionRegion, std::string>> symbols;
    for (const auto& [region, rule] : places)
    {
        std::optional<transform_list>& own = transforms[size_t(rule)];
        if (!own)
            own = read_transforms(*rules.settings[size_t(rule)]);

        std::wstring name = transformed(view->buffer()->substr(region), *own);
        std::ranges::replace(name, L'\n', L' ');
        if (!name.empty())
            symbols.emplace_back(region, convert_wstring_to_utf8_replacing(name.data(), name.size()));
    }
    return symbols;
}
