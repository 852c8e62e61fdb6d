#include "zuradev/ui/text/scope/name_stack.h"

NameStack pushNameStack(StringIdTable& table, NameStack outer, NameStack inner, std::string& scratch)
{
    if (!outer || !inner)
        return outer ? outer : inner;
    return table.lookup(scratch.assign(outer->text().view()).append(inner->text().view()));
}

NameStack pushNameElement(StringIdTable& table, NameStack stack, NameElement element, std::string& scratch)
{
    if (!element || element->length == 0)
        return stack;
    scratch.assign(stack ? stack->text().view() : "");
    return table.lookup(scratch.append(element->text().view()).append(" "));
}
