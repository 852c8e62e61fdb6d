#include "ui/settings/parsed_file.h"

#include "px/file_system.h"
#include "ui/settings/value_parser.h"

namespace
{

class read_callback : public read_file_callback
{
public:
    explicit read_callback(std::function<void(parsed_file)> on_parsed) : on_parsed(std::move(on_parsed)) {}

    void async_file_read(const_substring path, const unsigned char* data, uint64_t size) override
    {
        parsed = parse_file_text(std::string_view(reinterpret_cast<const char*>(data), size), path.str());
    }
    void main_file_read(const_substring, const unsigned char*, uint64_t) override { on_parsed(std::move(parsed)); }

private:
    std::function<void(parsed_file)> on_parsed;
    parsed_file parsed;
};

} // namespace

parsed_file parse_file_text(const_substring text, const std::string& path)
{
    parsed_file parsed;
    if (error failure; !parse_value(text, path, &parsed.contents, &failure))
        parsed.failure = std::move(failure);
    return parsed;
}

void async_parse_file(px_file_system* fs, const_substring path, std::function<void(parsed_file)> on_parsed)
{
    fs->read_file(path, std::make_unique<read_callback>(std::move(on_parsed)), max_settings_file_size, 0);
}
