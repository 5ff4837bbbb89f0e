// The help: short pages in the folder "Pomoc". Each page bears the number of the window that it explains, so that a new
// page needs no entry anywhere.
#pragma once

#include <filesystem>

namespace qv {

class Workplace;

// "okno-165.html" for window 165; the table of contents when there is no such page.
std::filesystem::path HelpPage(int window);
void OpenHelp(int window);

// Help, what is new, and the window about the place.
void RegisterHelp(qv::Workplace& place);

} // namespace qv
