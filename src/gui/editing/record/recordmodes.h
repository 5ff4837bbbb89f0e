// What the record of an object is opened for. One table says how it looks, what it asks on the map, and what its
// default button does.
#pragma once

#include "core/database/objecttypes.h"
#include "gui/shell/commands.h"

#include <QStringView>

#include <algorithm>
#include <iterator>

namespace qv {

enum class RecordMode : std::uint8_t
{
    View = 1, // a given object
    Complete, // a new object that the caller prepared
    Edit,
    Remove,
    Erase,
    ViewPicked, // objects picked on the map, one after another
    Enter,      // new objects of one code, one after another
    EditPicked,
    RemovePicked,
    ErasePicked,
};

enum class RecordAction : std::uint8_t
{
    Look,
    HandOver, // to the caller
    Add,
    Store,
    Remove,
    Erase
};

struct RecordModeRow
{
    RecordMode mode;
    RecordAction action;
    CodeRights right; // without it the record only shows
    Command command;  // that runs as long as the record is open
    QStringView title;
    QStringView button;
    QStringView prompt; // none: nothing is picked

    constexpr bool IsEditable() const { return action >= RecordAction::HandOver && action <= RecordAction::Store; }
    constexpr bool IsNew() const { return action == RecordAction::HandOver || action == RecordAction::Add; }
    constexpr bool PicksObjects() const { return !prompt.empty(); }
    constexpr bool TakesRemoved() const { return action == RecordAction::Look; }
};

inline constexpr RecordModeRow RecordModes[] = {
    {RecordMode::View, RecordAction::Look, {}, Command::None, u"Przeglądanie", u"OK", {}},
    {RecordMode::Complete, RecordAction::HandOver, CodeRight::Insert, Command::None, u"Wprowadzanie", u"Zapisz", {}},
    {RecordMode::Edit, RecordAction::Store, CodeRight::Edit, Command::None, u"Edycja", u"Zapisz", {}},
    {RecordMode::Remove, RecordAction::Remove, CodeRight::Remove, Command::None, u"Usuwanie", u"Usuń", {}},
    {RecordMode::Erase, RecordAction::Erase, CodeRight::Erase, Command::None, u"Kasowanie", u"Kasuj", {}},
    {RecordMode::ViewPicked,
     RecordAction::Look,
     {},
     Command::ObjectInfo,
     u"Przeglądanie",
     u"Następny",
     u"Wskaż obiekt:"},
    {RecordMode::Enter, RecordAction::Add, CodeRight::Insert, Command::NewObject, u"Wprowadzanie", u"Zapisz", {}},
    {RecordMode::EditPicked, RecordAction::Store, CodeRight::Edit, Command::EditObject, u"Edycja", u"Zapisz",
     u"Wskaż obiekt do edycji:"},
    {RecordMode::RemovePicked, RecordAction::Remove, CodeRight::Remove, Command::RemoveObject, u"Usuwanie", u"Usuń",
     u"Wskaż obiekt do usunięcia:"},
    {RecordMode::ErasePicked, RecordAction::Erase, CodeRight::Erase, Command::EraseObject, u"Kasowanie", u"Kasuj",
     u"Wskaż obiekt do skasowania:"},
};

constexpr const RecordModeRow& RowOf(RecordMode mode)
{
    return *std::ranges::find(RecordModes, mode, &RecordModeRow::mode);
}

} // namespace qv
