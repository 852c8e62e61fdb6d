#pragma once

#include "base/memory_arena.h"
#include "ui/settings/file_watcher.h"
#include "ui/settings/value.h"
#include "zuradev/ui/text/scope/name_stack.h"

#include <memory>

class px_file_system;

// The completions that packages offer in their "*.corvane-completions" files. It reads them in the background, and
// again whenever one changes; meanwhile it answers from what it had. For the main thread.
class completion_loader
{
public:
    // The trigger, and the snippet that stands for it, which may be empty.
    using completion = std::pair<const_substring, const_substring>;

    completion_loader(catalogue* packages, px_file_system* fs);

    void reload();
    // Replaces all completions by those of these files.
    void parse_completions(const std::vector<value>& files);

    // Appends the scope's completions whose trigger holds the bytes of the prefix in their order, in either case. Their
    // texts last until the next load ends.
    void extract_completions(const_substring prefix, NameStack scope, std::vector<completion>* out) const;

private:
    struct load_completions_operation;

    void read_finished();
    void add_file(const value& file);

    catalogue* packages;
    px_file_system* fs;
    std::map<std::string, std::vector<completion>> completions; // by scope selector
    memory_arena arena;
    std::shared_ptr<load_completions_operation> pending; // its reads hold it weakly, and so never outlive the loader
    file_watcher watcher;
};

// Made when the engine starts.
inline completion_loader* g_completion_loader = nullptr;
