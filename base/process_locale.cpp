#include "base/process_locale.h"

#include "base/substring.h"

#include <clocale>
#include <langinfo.h>
#include <locale>

void init_process_locale()
{
    const char* name = std::setlocale(LC_CTYPE, "");
    if (!name || const_substring(nl_langinfo(CODESET)) != "UTF-8")
        name = std::setlocale(LC_CTYPE, "C.UTF-8");

    // A named global locale becomes that of the C library too, in all its categories.
    const std::string character_type = name ? name : "C";
    std::locale::global(std::locale(std::locale::classic(), character_type, std::locale::ctype));
}
