#include "zuradev/ui/commands/clipboard_record.h"

#include "base/binary_stream.h"

namespace
{

constexpr int32_t version = 2;

std::string read_whole_text(binary_input_stream& in)
{
    std::string text;
    in >> text;
    return in.damaged() ? "" : text;
}

} // namespace

clipboard_record clipboard_record::read(const_substring bytes)
{
    binary_input_stream in(bytes);
    int32_t found_version = 0;
    in >> found_version;
    if (found_version != version)
        return {};

    clipboard_record record;
    in >> record.line_wise;
    record.syntax = read_whole_text(in);
    record.leading_indentation = read_whole_text(in);
    if (record.leading_indentation.find_first_not_of(" \t") != std::string::npos)
        record.leading_indentation.clear();
    record.lengths.resize(in.read_count(sizeof(int32_t)));
    for (int32_t& length : record.lengths)
        in >> length;
    return in.wrong() ? clipboard_record() : record;
}

std::string clipboard_record::bytes() const
{
    binary_output_stream out;
    out << version << line_wise << const_substring(syntax) << const_substring(leading_indentation);
    if (!lengths.empty())
        out << int32_t(lengths.size());
    for (const int32_t length : lengths)
        out << length;
    return out.bytes().str();
}
