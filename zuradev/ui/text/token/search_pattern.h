#pragma once

#include "zuradev/ui/text/util/boost_regex.h"

// The pattern of a search with the flags of text_search.h, for one who searches a text that is no document. Throws a
// standard exception. It is defined with TextSearch.
boost::wregex compileSearchPattern(const std::wstring& pattern, unsigned flags);
