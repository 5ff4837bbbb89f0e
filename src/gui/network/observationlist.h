// A page of entered rows: fixed points, directions, traverses, angles or sides. Any cell can be edited in place. Below
// the last row stands an empty one, which is no row of the network: while it is selected, new ones are added at the
// end.
#pragma once

#include "gui/network/networkrowdlg.h"
#include "gui/register/gselectcode.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/trim.h"
#include "qvcontrols/lists/qvlistctrlex.h"

#include <QIcon>

#include <algorithm>

// Keeps no rows of its own: each cell is asked for through GetDisplayInfo and read from
// desk_.model. Every change, from the row window or from a cell, goes to the model first; only
// when it was taken does desk_.changed() follow. Sync() then fits the number of rows to the model.
// Fixed points have calls of their own in the model, hence the branches on isPoint.
template <typename Row>
class ObservationList : public CQvListCtrlEx, public NetworkPage
{
public:
    explicit ObservationList(NetworkDesk& desk) : desk_(desk)
    {
        setObjectName(QStringLiteral("networkRows%1").arg(static_cast<int>(qv::TableOf<Row>)));
        // Columns go in by the order of the table, because FieldAt() uses the column number as an
        // index into it. Without sorting, the rows stay in the order of the model.
        for (const Field& field : qv::FieldsOf<Row>())
            InsertColumn({.title = ToQt(field.title),
                          .width = field.isError ? 85 : 115,
                          .sortAs = SortAs::Nothing,
                          .right = !IsCode(field),
                          .tooltip = ToQt(field.hint)});
        Sync();
    }

    QWidget& Widget() override { return *this; }
    bool CanAdd() const override { return true; }
    bool CanChange() const override { return true; }

    void Sync() override
    {
        // One more than the model has: five rows give a count of 6, and index 5 is the empty row.
        const int count = static_cast<int>(Rows().size()) + 1;
        if (count != GetRowCount()) {
            // Read before the size changes, since the old count is needed to find the empty row.
            // When five rows become seven, a selected empty row moves from index 5 to 7.
            std::vector<int> selected = GetSelected();
            // The empty row stays where it is, at the end, however many rows come above it.
            std::ranges::replace(selected, GetRowCount() - 1, count - 1);
            UpdateVirtualSize(count);
            SetSelected(selected);
        }
        // Drawn again even with an equal count, as the contents of a row may have changed.
        Refresh();
    }

    void SelectRows(const std::vector<std::size_t>& rows) override
    {
        SetSelected({rows.begin(), rows.end()});
        // An empty list only clears the selection; it has no last row to put the focus on.
        if (!rows.empty())
            SetFocusedRow(GetViewPos(static_cast<int>(rows.back())));
    }

    std::vector<std::size_t> SelectedRows() const override
    {
        std::vector<std::size_t> rows;
        // The empty row has the index Rows().size() and drops out here, so the result can be empty
        // although a row is selected.
        for (const int row : GetSelected())
            if (static_cast<std::size_t>(row) < Rows().size())
                rows.push_back(static_cast<std::size_t>(row));
        return rows;
    }

    void New() override
    {
        const std::vector<std::size_t> selected = SelectedRows();
        // Enter() gets this by reference and moves it on while the window stays open. exec()
        // returns only when the window closes, so the reference holds. Without a selected record
        // it stays empty.
        std::optional<std::size_t> place;
        if (!selected.empty())
            place = selected.front();
        Dialog(
            desk_, Task::Enter, {}, [&](const Row& row) { return Enter(row, place); }, this)
            .exec();
    }

    void Change() override
    {
        const std::vector<std::size_t> selected = SelectedRows();
        // The window gets a copy of the row. Its result is that of Store(), so a refused change
        // leaves the window open.
        if (selected.size() == 1)
            Dialog(
                desk_, Task::ChangeOne, Rows()[selected.front()],
                [&](const Row& row) { return Store(selected.front(), row); }, this)
                .exec();
        else if (!selected.empty())
            ChangeSeveral(selected);
    }

    void Delete() override
    {
        const std::vector<std::size_t> selected = SelectedRows();
        if constexpr (isPoint)
            desk_.model.RemoveFixed(selected);
        else
            desk_.model.template Remove<Row>(selected);
        desk_.changed();
        // The index now belongs to the row that followed. If rows 3 and 4 of five are removed,
        // three remain and index 3 is the empty row.
        SelectRows({selected.front()});
    }

    ListCell GetDisplayInfo(int dataRow, int column) override
    {
        // The empty row has no record, and RowAt() would read past the end.
        if (!IsRow(dataRow))
            return {};
        const Row& row = RowAt(dataRow);
        const Field& field = FieldAt(column);
        ListCell cell{.text = field.IsText() ? row.*field.Text()
                                             : qv::WriteNetworkValue(row.*field.Value(), field.kind,
                                                                     desk_.model.GetDecimals(), field.isError)};
        if constexpr (std::is_base_of_v<qv::NetworkSight, Row>)
            if (column == 0)
                cell.icon = row.isFirst ? first_ : point_;
        return cell;
    }

    // All digits, also those that the list does not show.
    CellEditText GetDisplayInfo4Edit(int dataRow, int column) override
    {
        // Needs a real row; OnCellEdit() turns the empty one away before an edit can begin.
        const Row& row = RowAt(dataRow);
        const Field& field = FieldAt(column);
        if (field.IsText())
            return {row.*field.Text()};
        return {qv::IsSet(row.*field.Value()) ? qv::FormatGeneral(row.*field.Value()) : std::string()};
    }

    std::string OnEditCtrlUpdate(int /*row*/, int column, const std::string& text) override
    {
        return IsCode(FieldAt(column)) ? qv::ToUpper(text) : text;
    }

    bool OnButton1(CellEdit& edit) override
    {
        const auto code = qv::ChoosePointCode(desk_.Document().Register(), edit.text, this);
        // Without a chosen code the text stays as it is and the answer is false.
        if (code)
            edit.text = *code;
        return code.has_value();
    }

protected:
    void OnCellEdit(int row, int column, bool /*byKey*/) override
    {
        const Field& field = FieldAt(column);
        // `row` is a position in the view, and GetIndex() turns it into the index of the record.
        if (!IsRow(GetIndex(row)))
            return;
        if (IsCode(field))
            StartEditExtCtrl(row, column);
        else
            StartEditCtrl(row, column, field.IsText() ? CellType::Text : CellType::Real);
    }

    bool OnEndCellEdit(const CellEdit& edit) override
    {
        // An abandoned edit gives true without touching the model. False comes only from Take() or
        // Store().
        if (!edit.IsAccepted())
            return true;
        const int dataRow = GetIndex(edit.row);
        // A copy, so a text that is refused leaves the row in the model as it was.
        Row row = RowAt(dataRow);
        return Take(edit, row) && Store(static_cast<std::size_t>(dataRow), row);
    }

private:
    using Field = qv::NetworkField<Row>;
    using Dialog = NetworkRowDlg<Row>;
    using Task = typename Dialog::Task;
    static constexpr bool isPoint = std::is_same_v<Row, CONSTPNT_STC>;

    static const Field& FieldAt(int column) { return qv::FieldsOf<Row>()[static_cast<std::size_t>(column)]; }
    static bool IsCode(const Field& field) { return field.kind == qv::NetworkValue::Code; }

    const std::vector<Row>& Rows() const
    {
        if constexpr (isPoint)
            return desk_.model.FixedPoints();
        else
            return desk_.model.template Rows<Row>();
    }

    // A negative index becomes a huge unsigned number, so the one comparison rejects -1 as well.
    bool IsRow(int dataRow) const { return static_cast<std::size_t>(dataRow) < Rows().size(); }
    const Row& RowAt(int dataRow) const { return Rows()[static_cast<std::size_t>(dataRow)]; }

    bool Take(const CellEdit& edit, Row& row) const
    {
        const Field& field = FieldAt(edit.column);
        if (!field.IsText()) {
            // A text that is no number leaves the value unset; it is not refused.
            row.*field.Value() = qv::ParseReal(edit.text).value_or(qv::NotSet);
            return true;
        }
        std::string& text = row.*field.Text();
        // An unchanged text passes before it is trimmed or tested, so opening and closing a cell
        // cannot alter or refuse a number that was read with blanks.
        if (edit.text == text)
            return true;
        text = qv::Trim(edit.text);
        return qv::TellRefusal(qv::CheckTypedText(text));
    }

    // Rows entered one after the other stay in that order.
    bool Enter(const Row& row, std::optional<std::size_t>& place)
    {
        const qv::NetworkChange change = qv::EnterRow(desk_.model, row, qv::AskAboutConflict, place);
        // A refusal has been shown by now. A change that was neither refused nor done gives false
        // without a message, and in both cases the window keeps the row.
        if (!qv::TellRefusal(change) || !change.IsDone())
            return false;
        // With place 3, an added row moves place to 4, where the next one goes. A row that was not
        // added as new leaves place alone.
        if (place && change.outcome == qv::NetworkChange::Outcome::Added)
            ++*place;
        desk_.changed();
        // Selects the place where the next row will go. Without a place the selection is not
        // touched.
        if (place)
            SelectRows({*place});
        return true;
    }

    bool Store(std::size_t index, const Row& row)
    {
        qv::NetworkChange change;
        if constexpr (isPoint)
            change = desk_.model.ChangeFixed(index, row);
        else
            change = desk_.model.Change(index, row);
        if (!qv::TellRefusal(change))
            return false;
        // Only a change that the model took is announced. When several rows change, this happens
        // once for each.
        desk_.changed();
        return true;
    }

    // Shows what all rows have in common. A field that differs and stays empty leaves every row its own.
    void ChangeSeveral(const std::vector<std::size_t>& selected)
    {
        // Starts as the first row and loses every field in which another row differs. Mean errors
        // of 10, 10 and 12 end as NotSet, and rows after that cannot bring the value back.
        Row common = Rows()[selected.front()];
        for (const std::size_t index : selected)
            for (const Field& field : qv::FieldsOf<Row>()) {
                const Row& row = Rows()[index];
                if (field.IsText() && row.*field.Text() != common.*field.Text())
                    (common.*field.Text()).clear();
                else if (!field.IsText() && row.*field.Value() != common.*field.Value())
                    common.*field.Value() = qv::NotSet;
            }
        // Filled only when the user saves, so closing the window changes nothing. The window just
        // hands its row over; the model is touched after it has closed.
        std::optional<Row> given;
        Dialog dialog(
            desk_, Task::ChangeSeveral, common,
            [&](const Row& row) {
                given = row;
                return true;
            },
            this);
        dialog.exec();
        if (!given)
            return;
        for (const std::size_t index : selected) {
            Row row = Rows()[index];
            // A mean error is written if one was typed or if the rows had one in common. Rows with
            // 10 and 12 show an empty field: left empty, they keep 10 and 12; with 15 typed, both
            // get 15. Rows with 10 and 10 show 10, and emptying the field unsets it in both.
            // Numbers and measured values are not written.
            for (const Field& field : qv::FieldsOf<Row>()) {
                if (IsCode(field))
                    row.*field.Text() = *given.*field.Text();
                else if (field.isError && (qv::IsSet(*given.*field.Value()) || qv::IsSet(common.*field.Value())))
                    row.*field.Value() = *given.*field.Value();
            }
            // FirstMark() is empty when the box was left in its third state, and each row then
            // keeps its own mark.
            if constexpr (std::is_base_of_v<qv::NetworkSight, Row>)
                row.isFirst = dialog.FirstMark().value_or(row.isFirst);
            // A refusal ends the loop, so its message comes once. Rows before it stay changed.
            if (!Store(index, row))
                return;
        }
    }

    NetworkDesk& desk_;
    // Made once for the list, since GetDisplayInfo() needs one for every row that it shows.
    const QIcon point_{QStringLiteral(":/icons/network-point.svg")};
    const QIcon first_{std::is_same_v<Row, DIRECTIONDATA_STC> ? QStringLiteral(":/icons/network-station.svg")
                                                              : QStringLiteral(":/icons/network-start.svg")};
};
