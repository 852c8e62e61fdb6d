#include "bench/support/sample_text.h"

#include <cmath>
#include <map>
#include <random>
#include <string_view>

namespace
{

using choices = std::vector<std::string_view>;

// What a letter behind "$" may stand for; a choice may hold such letters itself. Four are built in: $w is a word, $W
// the same with a capital, $n a number, and $$ the sign itself.
using phrase_book = std::map<char, choices>;

constexpr size_t vocabulary_size = 20'000;

class text_maker
{
public:
    explicit text_maker(const phrase_book& phrases) : phrases(phrases)
    {
        const choices onsets = {
            "b", "c", "d", "f", "g", "h", "l", "m", "n", "p", "r", "s", "t", "st", "th", "w", "pr"
        };
        const choices rhymes = { "a", "e", "i", "o", "u", "an", "en", "er", "in", "on", "or", "al", "et", "ing", "ou" };
        words = {
            "the", "of", "and", "to", "a", "value", "that", "size", "it", "name", "index", "data", "item", "text"
        };
        while (words.size() < vocabulary_size)
        {
            std::string& word = words.emplace_back();
            for (size_t syllables = 2 + engine() % 2; syllables > 0; --syllables)
                word.append(pick(onsets)).append(pick(rhymes));
        }
    }

    std::string make(std::string_view phrase, size_t bytes)
    {
        std::string text;
        while (text.size() < bytes)
            expand(phrase, text);
        return text;
    }

private:
    std::string_view pick(const choices& from) { return from[engine() % from.size()]; }

    // As in real text, a word's frequency falls with its rank.
    const std::string& word() { return words[size_t(std::pow(vocabulary_size, double(engine()) / 0x1p32)) - 1]; }

    void expand(std::string_view phrase, std::string& out)
    {
        for (size_t i = 0; i < phrase.size(); ++i)
        {
            if (phrase[i] != '$')
                out += phrase[i];
            else if (const char letter = phrase[++i]; letter == 'w')
                out += word();
            else if (letter == 'W')
            {
                const std::string& lower = word();
                out += char(lower[0] - 'a' + 'A') + lower.substr(1);
            }
            else if (letter == '$')
                out += '$';
            else if (letter == 'n')
                out += std::to_string(engine() % 4 ? engine() % 10 : engine() % 5000);
            else
                expand(pick(phrases.at(letter)), out);
        }
    }

    const phrase_book& phrases;
    std::mt19937 engine;
    std::vector<std::string> words;
};

const phrase_book prose = {
    { 'c', { "$w $w $w", "$w $w $w $w", "$w $w $w $w $w", "$w $w, $w $w", "$w $n $w" } },
    { 'l', { "$W $c $c $c.\n", "$W $c, $c. $W $c\n", "\"$W $c,\" $c $c.\n", "$c $c $c.\n\n" } },
    { 'f',
      { "текст", "редактор", "и строка", "κείμενο", "γραμμή", "文字列を編集する", "検索と置換", "déjà", "größer",
        "😀" } },
    { 'm', { "$W $f $f $w $f, $f $f.\n", "$f $f $f $f $f $f\n", "$W $c $f $c.\n" } },
};

const phrase_book cpp = {
    { 'i', { "$w", "$w", "$w_$w", "$w$W" } },
    { 'p', { "$w $w $w $w", "$w $w $w $w $w $w $w", "$w $w $w, $w $w $w $w $w $w" } },
    { 't', { "int", "bool", "size_t", "double", "auto", "std::string", "const $W&", "$W*", "std::vector<$W>" } },
    { 'a', { "$i", "$i", "$i", "$n", "$n.5f", "0x$n", "\"$w $w: %d\\n\"", "'x'", "true", "nullptr", "$i.$w()" } },
    { 'e', { "$a", "$a", "$a + $a", "$i($a, $a)", "$i->$w[$a]", "static_cast<int>($a) * $n", "$a == $a && !$i" } },
    { 's', { "$i = $e;", "$t $i = $e;", "$i($e, $e);", "$i.$i($e); // $p", "++$i;", "return $e;", "// $W $p." } },
    { 'b',
      { "    $s\n", "    $s\n    $s\n\n", "    if ($e)\n        $s\n    else\n        $s\n",
        "    for (int i = 0; i < $i.size(); ++i)\n    {\n        $s\n        $s\n    }\n",
        "    while ($e)\n    {\n        if ($e)\n            break;\n        $s\n    }\n" } },
    { 'd',
      { "// $W $p.\n$t $W::$i($t $i, $t $i)\n{\n$b$b$b}\n\n", "static $t $i($t $i)\n{\n$b$b}\n\n",
        "/* $W $p\n * $p.\n */\ntemplate <class T>\nT $i(const T& $i)\n{\n$b$b$b$b}\n\n",
        "class $W : public $W\n{\npublic:\n    $t $i($t $i) const override;\n\nprivate:\n    $t $i = $a;\n};\n\n",
        "#include <$w/$w.h>\n#include \"$i.h\"\n\n#ifndef $W\n#define $W(x) ((x) * $n)\n#endif\n\n" } },
};

const phrase_book python = {
    { 'i', { "$w", "$w", "$w_$w" } },
    { 'p', cpp.at('p') },
    { 'a',
      { "$i", "$i", "self.$i", "$n", "$n.5", "'$w'", "\"$w $w\\n\"", "f\"$w {$i!r}\"", "None", "True", "len($i)" } },
    { 'e', { "$a", "$a", "$a + $a", "$i($a, $w=$a)", "$i[$a]", "[$a for $w in $i if $a]", "$a is not None" } },
    { 's', { "$i = $e", "self.$i = $e", "$i.$i($e)  # $p", "return $e", "raise ValueError($a)", "$i = {'$w': $e}" } },
    { 'b',
      { "        $s\n", "        # $W $p.\n        $s\n",
        "        if $e:\n            $s\n        else:\n            $s\n",
        "        for $i in range($a):\n            $s\n            $s\n",
        "        try:\n            $s\n        except KeyError as $w:\n            pass\n" } },
    { 'm',
      { "    def $i(self, $i, $i=$a):\n        \"\"\"$W $p.\n\n        $W $p.\n        \"\"\"\n$b$b$b\n",
        "    @property\n    def $i(self) -> int:\n$b$b\n" } },
    { 'd', { "class $W$W($W):\n$m$m$m\n", "import $w\nfrom $w.$w import $W\n\n\nclass $W:\n$m$m\n" } },
};

const phrase_book javascript = {
    { 'i', { "$w", "$w", "$w$W" } },
    { 'p', cpp.at('p') },
    { 'a', { "$i", "$i", "this.$i", "$n", "'$w $w'", "`$w $${$i}`", "null", "/^$w\\d+/g", "$i.$w()" } },
    { 'e', { "$a", "$a", "$i / $n", "$i($a, $a)", "{ $w: $a }", "($i) => $a", "$a === $a && !$i" } },
    { 's', { "$i = $e;", "const $i = $e;", "$i.$i($e); // $p", "return $e;", "await new $W($e);" } },
    { 'b', { "    $s\n", "    $s\n    $s\n", "    if ($e) {\n      $s\n    }\n" } },
    { 'd', { "/**\n * $W $p.\n */\nfunction $i($i, $i) {\n$b$b$b}\n\n", "class $W {\n  $i($i) {\n$b$b  }\n}\n\n" } },
};

const phrase_book json = {
    { 'v', { "$n", "true", "\"$w\"", "\"$W $w $w $w\\n\"", "[$n, $n.5]", "{ \"$w\": null }" } },
    { 'd', { "{\n  \"$w\": $v,\n  \"$w$W\": {\n    \"$w\": $v,\n    \"$w\": $v\n  }\n}\n" } },
};

const phrase_book css = {
    { 's', { ".$w-$w", "#$w > a:hover", "div.$w .$w", "input[type=\"$w\"]" } },
    { 'p', { "  margin: $npx auto;\n", "  color: #a0b1c2;\n", "  display: $w;\n", "  background: url($w.png);\n" } },
    { 'd',
      { "$s {\n$p$p$p}\n\n", "/* $W $w $w */\n$s,\n$s {\n$p$p}\n\n", "@media (min-width: $nem) {\n$s {\n$p}\n}\n" } },
};

const phrase_book markup = {
    { 'p', cpp.at('p') },
    { 'e',
      { "<p>$W $p &amp; <b>$w</b> $p.</p>", "<a href=\"$w/$w.html\">$p</a>", "<img src=\"$w.png\"/>", "<!-- $p -->" } },
    { 'x', { "<div id=\"$w\" class=\"$w $w\">\n  $e\n  $e\n  $e\n</div>\n" } },
    { 'h',
      { "$x$x$x", "$x$x<script>\n  $w.$w('$w', $n);\n</script>\n", "$x$x<style>\n  .$w { top: $npx; }\n</style>\n" } },
};

const phrase_book php = {
    { 'p', cpp.at('p') },
    { 'a', { "$$$w", "$$this->$w", "$n", "'$w'", "\"$w $$$w\\n\"", "null", "$w_$w($$$w)", "$W::$w()" } },
    { 's', { "    $$$w = $a . $a;\n", "    // $W $p.\n", "    if ($a === $a) {\n        return $a;\n    }\n" } },
    { 'd', { "<?php\n/**\n * $W $p.\n */\nfunction $w($$$w)\n{\n$s$s$s$s}\n?>\n<a href=\"<?= $a ?>\">$p</a>\n" } },
};

const phrase_book markdown = {
    { 'p', cpp.at('p') },
    { 'l', { "$W $p, $p.\n", "$W `$w` $p **$w $w**.\n", "$W [$w $w](https://$w.example/) $p *$w*.\n" } },
    { 'd', { "## $W $w\n\n$l$l$l\n", "- $l- $l\n", "```\n$p\n$p\n```\n\n", "> $l\n" } },
};

const phrase_book shell = {
    { 'p', cpp.at('p') },
    { 'a', { "$w", "--$w", "\"$$$w\"", "'$w $w'", "\"$${$w:-$w}/$w\"", "$$($w $w)" } },
    { 's', { "$w $a $a", "$w=$a", "echo $a | $w $a > $w", "# $W $p." } },
    { 'b', { "  $s\n", "  if [ -n $a ]; then\n    $s\n  fi\n", "  case $$1 in\n  $w) $w $a ;;\n  esac\n" } },
    { 'd', { "$w() {\n$b$b$b}\n\n", "$b$b$b$b", "$b$b  cat <<END\n$W $p $$$w.\nEND\n" } },
};

const phrase_book makefile = {
    { 'p', cpp.at('p') },
    { 'a', { "$w.o", "$$($W)", "-$w", "$$(wildcard $w/*.c)" } },
    { 'd', { "# $W $p.\n$W := $a $a\n", "$w: $a $a\n\t$$(CC) $a -o $$@ $$<\n\n", "ifdef $W\n$W += $a\nendif\n" } },
};

const phrase_book paths = {
    { 't', { "src", "src", "lib", "tests", "docs", "third_party", "build" } },
    { 'd', { "$w/", "$w/$w/", "$w/$w_$w/", "$w/$w/$w/", "$w/include/$w/$w/" } },
    { 'f', { "$w_$w.cpp", "$w_$w.h", "$W$W.java", "$w.py", "$w.pyc", "$w_$n.png", "$w.o", "README.md", "Makefile" } },
};

} // namespace

std::string sample_english(size_t bytes)
{
    return text_maker(prose).make("$l", bytes);
}

std::string sample_mixed_scripts(size_t bytes)
{
    return text_maker(prose).make("$m", bytes);
}

std::string sample_cpp(size_t bytes)
{
    return text_maker(cpp).make("$d", bytes);
}

std::string sample_python(size_t bytes)
{
    return text_maker(python).make("$d", bytes);
}

std::string sample_javascript(size_t bytes)
{
    return text_maker(javascript).make("$d", bytes);
}

std::string sample_json(size_t bytes)
{
    return text_maker(json).make("$d", bytes);
}

std::string sample_css(size_t bytes)
{
    return text_maker(css).make("$d", bytes);
}

std::string sample_html(size_t bytes)
{
    return text_maker(markup).make("$h", bytes);
}

std::string sample_php(size_t bytes)
{
    return text_maker(php).make("$d", bytes);
}

std::string sample_xml(size_t bytes)
{
    return text_maker(markup).make("$x", bytes);
}

std::string sample_markdown(size_t bytes)
{
    return text_maker(markdown).make("$d", bytes);
}

std::string sample_shell(size_t bytes)
{
    return text_maker(shell).make("$d", bytes);
}

std::string sample_makefile(size_t bytes)
{
    return text_maker(makefile).make("$d", bytes);
}

std::vector<std::string> sample_paths(size_t count)
{
    text_maker maker(paths);
    std::vector<std::string> list(count);
    for (std::string& path : list)
        path = maker.make("$t/$d$f", 1);
    return list;
}
