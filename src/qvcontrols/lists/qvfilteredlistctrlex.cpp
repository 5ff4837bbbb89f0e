/*
 * Lets the user narrow a list down by the contents of its columns. A command of the column menu
 * asks for a filter, SetColumnFilter stores it in the column, and UpdateFilters of the base class
 * calls back ApplyFilters, which returns the data rows that pass. The filter itself lives in
 * ListColumn; tests_ holds only what ApplyFilters derives from it.
 */
#include "qvcontrols/lists/qvfilteredlistctrlex.h"

#include "qvcommon/text/trim.h"
#include "qvcontrols/kit/cursors.h"
#include "qvcontrols/lists/filterdlgs.h"

#include <algorithm>
#include <unordered_set>

using namespace Qt::StringLiterals;

void CQvFilteredListCtrlEx::SetColumnFilter(int column, const ColumnFilter& filter)
{
    ListColumn changed = GetColumn(column);
    changed.filter = filter;
    // Starting from changed.title instead would add another star each time an active filter is
    // replaced.
    changed.title = (filter.active ? u"*"_s : QString()) + TitleWithoutMark(column);
    SetColumn(column, changed);
}

void CQvFilteredListCtrlEx::RemoveColumnFilters()
{
    for (int column = 0; column < GetColumnCount(); ++column)
        SetColumnFilter(column, {});
}

std::optional<std::vector<int>> CQvFilteredListCtrlEx::ApplyFilters()
{
    const CQvWaitCursor waiting;
    std::vector<int> active;
    tests_.clear();
    for (int column = 0; column < GetColumnCount(); ++column) {
        // Inactive columns get a test as well, because CheckSingleValue finds it by the number of
        // the column.
        tests_.push_back(qv::MakeTest(GetColumn(column).type, GetColumnFilter(column)));
        if (GetColumnFilter(column).active)
            active.push_back(column);
    }

    std::vector<int> passed;
    const int count = GetFullDataRowCount();
    // Goes through all data rows, not only the shown ones, so rows that an earlier filter hid can
    // return. Without an active filter every row goes on to ApplySpecialFilters.
    for (int dataRow = 0; dataRow < count; ++dataRow)
        if (std::ranges::all_of(active, [&](int column) {
                return CheckSingleValue(column, StrTrim(GetDisplayInfo(dataRow, column).text));
            }))
            passed.push_back(dataRow);
    ApplySpecialFilters(passed);
    return passed;
}

std::vector<std::string> CQvFilteredListCtrlEx::GetColumnDictionary(int column)
{
    std::vector<std::string> values;
    std::unordered_set<std::string> known;
    const int count = GetFullDataRowCount();
    for (int dataRow = 0; dataRow < count; ++dataRow) {
        const std::string text = GetDisplayInfo(dataRow, column).text;
        // Trimmed as in ApplyFilters, so that an offered value equals the text that is tested
        // there; " a" and "a" count once.
        if (const auto [value, isNew] = known.emplace(StrTrim(text)); isNew)
            values.push_back(*value);
    }
    return values;
}

bool CQvFilteredListCtrlEx::IsGetSumCollAllowed(int column) const
{
    return GetColumn(column).type == ColumnType::Number;
}

void CQvFilteredListCtrlEx::AskForFilter(int column)
{
    const ColumnType type = GetColumn(column).type;
    if (type == ColumnType::Values && LoadSingleColumnFullData(column).IsError())
        return;
    // A copy, so the column keeps its filter unless AskForColumnFilter returns true.
    ColumnFilter filter = GetColumnFilter(column);
    const auto dictionary = type == ColumnType::Values ? GetColumnDictionary(column) : std::vector<std::string>();
    if (!AskForColumnFilter(type, TitleWithoutMark(column), dictionary, filter, this))
        return;
    SetColumnFilter(column, filter);
    UpdateFilters();
}

void CQvFilteredListCtrlEx::AppendColumnCommands(QMenu& menu, int column)
{
    if (column >= 0) {
        const QString name = TitleWithoutMark(column);
        const ColumnType type = GetColumn(column).type;
        if (type != ColumnType::None && type != ColumnType::Filled)
            AddCommand(menu, u"&Filtruj według kolumny '%1'..."_s.arg(name), [=, this] { AskForFilter(column); });
        if (GetColumnFilter(column).active)
            AddCommand(menu, u"Usuń filtr według kolumny '%1'"_s.arg(name), [=, this] {
                SetColumnFilter(column, {});
                UpdateFilters();
            });
    }
    // One active filter is enough for this command, which is added once and also when column is
    // negative.
    for (int other = 0; other < GetColumnCount(); ++other)
        if (GetColumnFilter(other).active) {
            AddCommand(menu, u"Usuń filtry według kolumn"_s, [this] {
                RemoveColumnFilters();
                UpdateFilters();
            });
            return;
        }
}
