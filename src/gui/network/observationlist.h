// A page of entered rows: fixed points, directions, traverses, angles or sides. Any cell can be edited in place. Below
// the last row stands an empty one: what is typed there becomes a row of the network as soon as the user goes on behind
// it, and while it is selected, new rows are added at the end.
#pragma once

#include "gui/network/networkrowdlg.h"
#include "gui/register/gselectcode.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/trim.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/lists/emptyhint.h"
#include "qvcontrols/lists/qvlistctrlex.h"

#include <QIcon>

#include <algorithm>

template <typename Row>
class ObservationList : public CQvListCtrlEx, public NetworkPage
{
public:
    explicit ObservationList(NetworkDesk& desk) : desk_(desk)
    {
        setObjectName(QStringLiteral("networkRows%1").arg(static_cast<int>(qv::TableOf<Row>)));
        for (const Field& field : qv::FieldsOf<Row>())
            InsertColumn({.title = ToQt(field.title),
                          .width = field.isError ? 85 : 115,
                          .sortAs = SortAs::Nothing,
                          .right = !IsCode(field),
                          .tooltip = ToQt(field.hint)});
        qv::HintWhileEmpty(*this, QStringLiteral("Wpisz dane w wierszach listy albo załaduj je z pliku."), 1);
        Sync();
    }

    QWidget& Widget() override { return *this; }
    bool CanAdd() const override { return true; }
    bool CanChange() const override { return true; }

    void Sync() override
    {
        const int count = static_cast<int>(Rows().size()) + 1;
        if (count != GetRowCount()) {
            std::vector<int> selected = GetSelected();
            // The empty row stays where it is, at the end, however many rows come above it.
            std::ranges::replace(selected, GetRowCount() - 1, count - 1);
            UpdateVirtualSize(count);
            SetSelected(selected);
        }
        Refresh();
    }

    void SelectRows(const std::vector<std::size_t>& rows) override
    {
        SetSelected({rows.begin(), rows.end()});
        if (!rows.empty())
            SetFocusedRow(GetViewPos(static_cast<int>(rows.back())));
    }

    std::vector<std::size_t> SelectedRows() const override
    {
        std::vector<std::size_t> rows;
        for (const int row : GetSelected())
            if (static_cast<std::size_t>(row) < Rows().size())
                rows.push_back(static_cast<std::size_t>(row));
        return rows;
    }

    void New() override
    {
        const std::vector<std::size_t> selected = SelectedRows();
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
        SelectRows({selected.front()});
    }

    bool EnterTyped() override
    {
        const std::optional<int> faulty = EnterLast();
        if (faulty)
            SelectLast(faulty);
        return !faulty;
    }

    std::string WriteTyped() const override { return qv::WriteUnfinishedRow(typed_); }
    void ReadTyped(std::string_view copy) override { typed_ = qv::ReadUnfinishedRow<Row>(copy); }

    ListCell GetDisplayInfo(int dataRow, int column) override
    {
        const Row& row = RowAt(dataRow);
        const Field& field = FieldAt(column);
        ListCell cell{.text = field.IsText() ? row.*field.Text()
                                             : qv::WriteNetworkValue(row.*field.Value(), field.kind,
                                                                     desk_.model.GetDecimals(), field.isError)};
        if constexpr (std::is_base_of_v<qv::NetworkSight, Row>)
            if (column == 0 && !IsTypedRow(dataRow))
                cell.icon = row.isFirst ? first_ : point_;
        return cell;
    }

    // All digits, also those that the list does not show.
    CellEditText GetDisplayInfo4Edit(int dataRow, int column) override
    {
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
        if (code)
            edit.text = *code;
        return code.has_value();
    }

protected:
    void OnCellEdit(int row, int column, bool /*byKey*/) override
    {
        const Field& field = FieldAt(column);
        if (IsCode(field))
            StartEditExtCtrl(row, column);
        else
            StartEditCtrl(row, column, field.IsText() ? CellType::Text : CellType::Real);
    }

    bool OnEndCellEdit(const CellEdit& edit) override
    {
        if (!edit.IsAccepted())
            return true;
        const int dataRow = GetIndex(edit.row);
        if (IsTypedRow(dataRow) && IsTable(edit.text)) {
            const std::optional<int> faulty = EnterTable(edit.text, edit.column);
            if (faulty && edit.end != CellEdit::AcceptedByLeaving)
                SelectLast(faulty);
            return true;
        }
        Row row = RowAt(dataRow);
        if (!Take(edit, row))
            return false;
        if (!IsTypedRow(dataRow))
            return Store(static_cast<std::size_t>(dataRow), row);
        typed_ = row;
        const bool staysInRow = edit.end == CellEdit::AcceptedByBackTab ||
                                (edit.end == CellEdit::AcceptedByTab && edit.column + 1 < GetColumnCount());
        if (!staysInRow)
            GoOnBehindTyped(edit.end);
        return true;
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

    // The last row of the list is none of the network yet.
    bool IsTypedRow(int dataRow) const { return static_cast<std::size_t>(dataRow) >= Rows().size(); }
    const Row& RowAt(int dataRow) const
    {
        return IsTypedRow(dataRow) ? typed_ : Rows()[static_cast<std::size_t>(dataRow)];
    }

    // A sight without values shows where the others begin. In a traverse it may also be the last target: an angle needs
    // one behind it.
    bool IsFirst(const Row& row) const
    {
        if (qv::IsSet(row.angle) || qv::IsSet(row.length))
            return false;
        return !std::is_same_v<Row, SEQUENCEDATA_STC> || Rows().empty() ||
               (!Rows().back().isFirst && !qv::IsSet(Rows().back().angle));
    }

    // Cells copied from a spreadsheet: a row of the network for each line.
    static bool IsTable(const std::string& text) { return text.find_first_of("\t\n") != text.npos; }

    std::optional<int> EnterTable(std::string_view text, int firstColumn)
    {
        for (const std::string_view line : SplitAt('\n', text)) {
            int column = firstColumn;
            for (const std::string_view cell : SplitAt('\t', line))
                if (column < GetColumnCount())
                    SetTyped(FieldAt(column++), qv::Trim(cell));
            if (const std::optional<int> faulty = EnterLast())
                return faulty; // it stands in the last row, to be corrected
        }
        return {};
    }

    static std::vector<std::string_view> SplitAt(char separator, std::string_view text)
    {
        std::vector<std::string_view> parts;
        while (!text.empty()) {
            parts.push_back(text.substr(0, text.find(separator)));
            text.remove_prefix(std::min(text.size(), parts.back().size() + 1));
        }
        return parts;
    }

    void SetTyped(const Field& field, std::string_view cell)
    {
        if (field.IsText())
            typed_.*field.Text() = IsCode(field) ? qv::ToUpper(cell) : std::string(cell);
        else
            typed_.*field.Value() = qv::ParseReal(qv::WithPoint(cell)).value_or(qv::NotSet);
    }

    bool Take(const CellEdit& edit, Row& row)
    {
        const Field& field = FieldAt(edit.column);
        if (!field.IsText()) {
            row.*field.Value() = qv::ParseReal(edit.text).value_or(qv::NotSet);
            return true;
        }
        std::string& text = row.*field.Text();
        if (edit.text == text)
            return true;
        text = edit.text;
        if constexpr (isPoint)
            if (IsCode(field))
                return text.empty() || qv::CheckPointCode(desk_, text, row.number);
        return !field.IsNumber() || qv::TellRefusal(qv::CleanTypedNumber(text));
    }

    // Whoever goes on with Tab, Down, Enter or a button wants the next row. A click elsewhere leaves behind what is not
    // complete.
    void GoOnBehindTyped(CellEdit::End end)
    {
        if (typed_ == Row())
            return;
        if (end == CellEdit::AcceptedByLeaving) {
            if (!MissingNumber())
                EnterLast();
        } else if (EnterTyped()) {
            const bool endsTyping = end == CellEdit::Accepted || end == CellEdit::AcceptedForButton;
            SelectLast(endsTyping ? std::nullopt : std::optional(0));
        }
    }

    // Makes the last row one of the network. The cell to correct, once the user knows, when it cannot be.
    std::optional<int> EnterLast()
    {
        if (typed_ == Row())
            return {};
        if (const std::optional<int> faulty = TellFault())
            return faulty;
        Row row = typed_;
        if constexpr (std::is_base_of_v<qv::NetworkSight, Row>)
            row.isFirst = IsFirst(row);
        std::optional<std::size_t> atEnd;
        if (!Enter(row, atEnd))
            return LastNumber();
        typed_ = {};
        Refresh();
        return {};
    }

    void SelectLast(std::optional<int> editedColumn)
    {
        const int last = GetViewPos(static_cast<int>(Rows().size()));
        qv::LeadTo(this);
        SelectRow(last);
        if (editedColumn)
            OnCellEdit(last, *editedColumn, true);
    }

    std::optional<int> MissingNumber() const
    {
        for (int column = 0; column < GetColumnCount(); ++column)
            if (FieldAt(column).IsNumber() && (typed_.*FieldAt(column).Text()).empty())
                return column;
        return {};
    }

    int LastNumber() const
    {
        int last = 0;
        for (int column = 0; column < GetColumnCount(); ++column)
            if (FieldAt(column).IsNumber())
                last = column;
        return last;
    }

    // The cell that the user has to fill or correct before the row can be entered, once he knows.
    std::optional<int> TellFault()
    {
        if (const std::optional<int> missing = MissingNumber()) {
            QvMessageBox(qv::Format("Nie uzupełniono pola '%s'."_pl, FieldAt(*missing).title),
                         {.icon = QvIcon::Warning});
            return missing;
        }
        if constexpr (isPoint) {
            constexpr int code = 0, x = 2;
            if (!qv::CheckPointCode(desk_, typed_.code, typed_.number))
                return code;
            // Coordinates may come from the map later.
            if (!qv::IsSet(typed_.x) && !qv::IsSet(typed_.y))
                return {};
            if (!qv::CheckPlace(desk_, {typed_.x, typed_.y}))
                return x;
        }
        return {};
    }

    // Rows entered one after the other stay in that order.
    bool Enter(const Row& row, std::optional<std::size_t>& place)
    {
        const qv::NetworkChange change = qv::EnterRow(desk_.model, row, qv::AskAboutConflict, place);
        if (!qv::TellRefusal(change) || !change.IsDone())
            return false;
        if (place && change.outcome == qv::NetworkChange::Outcome::Added)
            ++*place;
        desk_.changed();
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
        desk_.changed();
        return true;
    }

    // Shows what all rows have in common. A field that differs and stays empty leaves every row its own.
    void ChangeSeveral(const std::vector<std::size_t>& selected)
    {
        Row common = Rows()[selected.front()];
        for (const std::size_t index : selected)
            for (const Field& field : qv::FieldsOf<Row>()) {
                const Row& row = Rows()[index];
                if (field.IsText() && row.*field.Text() != common.*field.Text())
                    (common.*field.Text()).clear();
                else if (!field.IsText() && row.*field.Value() != common.*field.Value())
                    common.*field.Value() = qv::NotSet;
            }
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
            for (const Field& field : qv::FieldsOf<Row>()) {
                if (IsCode(field))
                    row.*field.Text() = *given.*field.Text();
                else if (field.isError && (qv::IsSet(*given.*field.Value()) || qv::IsSet(common.*field.Value())))
                    row.*field.Value() = *given.*field.Value();
            }
            if constexpr (std::is_base_of_v<qv::NetworkSight, Row>)
                row.isFirst = dialog.FirstMark().value_or(row.isFirst);
            if (!Store(index, row))
                return;
        }
    }

    NetworkDesk& desk_;
    Row typed_; // in the last row of the list
    const QIcon point_{QStringLiteral(":/icons/network-point.svg")};
    const QIcon first_{std::is_same_v<Row, DIRECTIONDATA_STC> ? QStringLiteral(":/icons/network-station.svg")
                                                              : QStringLiteral(":/icons/network-start.svg")};
};
