// The commands of the menus that concern the map view itself.
#pragma once

#include "gui/shell/documentsettings.h"

class CommandTable;
class CTesseraView;

namespace qv {

// All must live as long as the table has these handlers. The display switches change `settings` too.
void RegisterMapCommands(CommandTable& table, CTesseraView& view, DocumentSettings& settings);

} // namespace qv
