// The commands of the menus that concern the map view itself.
#pragma once

class CommandTable;
class CTesseraView;

namespace qv {

// The view must live as long as the table has these handlers.
void RegisterMapCommands(CommandTable& table, CTesseraView& view);

} // namespace qv
