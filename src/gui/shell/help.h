// The help: short pages in the folder "Pomoc". Each page is named after the window or the command that it explains,
// so that a new page needs no entry anywhere.
#pragma once

#include "gui/shell/commands.h"

#include <filesystem>

namespace qv {

class Workplace;

constexpr int HelpOfCommand(Command command)
{
    return 0x10000 + static_cast<int>(command);
}
constexpr int HelpOfWindow(int number)
{
    return 0x20000 + number;
}

// "okno-165.html" or "polecenie-57601.html"; the table of contents when there is no such page.
std::filesystem::path HelpPage(int context);
void OpenHelp(int context);

// Help, what is new, and the window about the place.
void RegisterHelp(qv::Workplace& place);

} // namespace qv
