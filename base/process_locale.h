#pragma once

// Makes the locale of C and C++ what all code here expects: characters classified as Unicode, so that "é" is a letter
// with an upper case, and everything else as in "C", so that numbers in files have a point. Call it before other
// threads start, and again after a library has set its own.
void init_process_locale();
