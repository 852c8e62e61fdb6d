#pragma once

// How a completion is asked for.
namespace completion_flag
{

// The user did not ask: nothing is inserted unless chosen, and having no candidate is no news.
constexpr unsigned disable_auto_insert = 1;
// Snippets only.
constexpr unsigned exact = 2;
constexpr unsigned api_completions_only = 4;

} // namespace completion_flag
