// The name of the paper that holds a drawing.
#pragma once

#include <string>

// Sizes and margin in millimetres; "A3 pionowo", "3xA4 poziomo". Empty when no roll is wide enough.
std::string GMPaperFormat(int size1, int size2, int margin = 0);
