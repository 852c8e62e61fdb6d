#pragma once

#include <string>

class TiXmlDocument;

// Elements, and the values that are made of them, nest no deeper: parsers and destructors recurse.
constexpr int maxXmlDepth = 1024;

// Reads an XML file with all the white space of its texts; any thread may. Answers what is wrong with it, or the empty
// text when the document now has a root element.
[[nodiscard]] std::string loadXmlFile(const std::string& path, TiXmlDocument& document);
