#include "ui/control/find_commands.h"

#include "ui/control/control.h"

std::vector<command*> find_commands_using_input_focus(const_substring name, control* root)
{
    std::vector<SP<control>> chain;
    if (root)
        root->add_to_focus_chain(&chain);

    std::vector<command*> found;
    for (auto link = chain.rbegin(); link != chain.rend(); ++link)
        if (command* candidate = (*link)->find_command(name))
            found.push_back(candidate);
    return found;
}
