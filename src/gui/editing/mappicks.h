// Map commands that let the user point at one thing after another until Escape: turning and removing symbols, and
// marking objects.
#pragma once

#include "gui/map/tesseraview.h"
#include "gui/shell/commandtable.h"
#include "gui/shell/mapbinding.h"
#include "gui/shell/tesseradoc.h"

#include <QObject>

#include <functional>
#include <memory>
#include <optional>

namespace qv {

class MapPicks : public QObject
{
    Q_OBJECT

public:
    MapPicks(CTesseraDoc& document, CTesseraView& view, const MapBinding& map, CommandTable& commands,
             CommandCount& running);

private:
    struct PickedSymbol
    {
        OBJHANDLE object;
        OBJSYMBSTC symbol;
    };
    struct ObjectPick
    {
        Command command;
        QString prompt;
        unsigned codeTypes; // bits of CodeType
        CodeRights rights;
        std::function<CQvError(OBJHANDLE)> change;
    };

    void RotateSymbols();
    void DeleteSymbols();
    void PickObjects(const ObjectPick& pick);
    void SetSideLengths(bool shown);

    std::optional<PickedSymbol> SymbolAt(const ViewClick& click) const;
    // Starts a pick that counts as a running command until it ends.
    void Start(Command command, ViewMode mode, const QString& prompt, std::function<void(const ViewClick&)> clicked);

    CTesseraDoc& document_;
    CTesseraView& view_;
    const MapBinding& map_;
    CommandCount& running_;
    std::optional<PickedSymbol> turned_; // waits for its direction
};

} // namespace qv
