/*
 * Shows the attributes of one group in a list with two columns of boxes and stores the user's
 * choice when the dialog is confirmed. The list works on its own copy of the rows, which clicks,
 * the space key and the defaults change. Two flags, one in the list and one in the dialog, tell
 * Apply what is to be stored: a reset, a save, both in that order, or nothing. The caller's rows
 * are replaced only after all of that went without an error, so giving up leaves them as they
 * were.
 */
#include "gui/editing/record/objectattributesuserconfigdlg.h"

#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/lists/qvfilteredlistctrlex.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QPainter>
#include <QPushButton>
#include <QStyleOptionButton>

#include <map>

using namespace Qt::StringLiterals;

namespace {

using Tick = AttributeDisplay;

// A locked state comes back as it is, lock included. Any other becomes 1 or 0, so one that
// differed within its row is settled by a single click.
int Toggled(int state, bool ticks)
{
    return (state & Tick::Locked) != 0 ? state : ticks;
}

} // namespace

class CObjectAttributesUserConfigDlg::AttributeList : public CQvFilteredListCtrlEx
{
public:
    AttributeList(std::vector<AttributeDisplay> attributes, QWidget* parent) : CQvFilteredListCtrlEx(parent)
    {
        InsertColumn({.title = u"Nazwa atrybutu"_s, .width = 330, .type = ColumnType::Text});
        InsertColumn({.title = u"Widoczny"_s, .width = 80, .type = ColumnType::YesNo});
        InsertColumn({.title = u"Nieczyszczony"_s, .width = 100, .type = ColumnType::YesNo});
        SetActivePictures(true);
        SetAttributes(std::move(attributes));
    }

    void SetAttributes(std::vector<AttributeDisplay> attributes)
    {
        // The rows are in place before the size is told, so that a cell the list asks for at once
        // has its attribute.
        attributes_ = std::move(attributes);
        // A new set counts as unchanged, which is why TakeDefaults needs a flag of its own.
        isModified = false;
        UpdateVirtualSize(static_cast<int>(attributes_.size()));
        if (!attributes_.empty())
            SelectRow(0);
    }
    const std::vector<AttributeDisplay>& Attributes() const { return attributes_; }

    ListCell GetDisplayInfo(int dataRow, int column) override
    {
        const AttributeDisplay& attribute = attributes_[static_cast<std::size_t>(dataRow)];
        if (column == NameColumn)
            return {attribute.name};
        return {{}, BoxFor(attribute.*StateOf(column))};
    }

    int GetFullDataRowCount() override { return static_cast<int>(attributes_.size()); }

    bool isModified = false;

protected:
    // Boxes have no text that a filter could test.
    bool CheckSingleValue(int column, std::string_view text) override
    {
        return column != NameColumn || CQvFilteredListCtrlEx::CheckSingleValue(column, text);
    }
    // The lock is taken off first, and whatever is not No counts as ticked: a row that differs
    // stays under a filter for yes and goes under one for no.
    void ApplySpecialFilters(std::vector<int>& dataRows) override
    {
        for (const int column : {VisibleColumn, KeptColumn}) {
            const ColumnFilter& filter = GetColumnFilter(column);
            if (filter.active)
                std::erase_if(dataRows, [&](int row) {
                    const int state = attributes_[static_cast<std::size_t>(row)].*StateOf(column);
                    return ((state & ~Tick::Locked) != Tick::No) != filter.yes;
                });
        }
    }

    // Of several selected rows all get the opposite of what the clicked one had.
    void OnChangeCheckState(int row, int column) override
    {
        if (column == NameColumn)
            return;
        int AttributeDisplay::*state = StateOf(column);
        // `row` is a displayed line, so GetIndex turns it into a place in attributes_, while
        // GetSelected gives such places directly. A clicked box that differs is not Yes, so it
        // makes all selected ones ticked.
        const bool ticks = (attributes_[static_cast<std::size_t>(GetIndex(row))].*state & ~Tick::Locked) != Tick::Yes;
        for (const int selected : GetSelected()) {
            int& value = attributes_[static_cast<std::size_t>(selected)].*state;
            const int next = Toggled(value, ticks);
            // Locked rows and rows that already had the wanted state do not count as a change.
            // Once set, the flag stays, even if a second click brings the old state back.
            isModified |= next != value;
            value = next;
        }
    }

    void keyPressEvent(QKeyEvent* event) override
    {
        // Space works on the visible column only; the other boxes need a click. Without a focused
        // row the key goes to the base class.
        if (event->key() != Qt::Key_Space || GetFocusedRow() < 0)
            return CQvFilteredListCtrlEx::keyPressEvent(event);
        OnChangeCheckState(GetFocusedRow(), VisibleColumn);
        Refresh();
    }

private:
    // The order is that of the InsertColumn calls in the constructor and must go on matching it.
    enum Column
    {
        NameColumn,
        VisibleColumn,
        KeptColumn
    };
    // Drawing, filtering and clicking share this mapping. Every column but VisibleColumn gives
    // notCleared, so callers sort out NameColumn first.
    static int AttributeDisplay::*StateOf(int column)
    {
        return column == VisibleColumn ? &AttributeDisplay::visible : &AttributeDisplay::notCleared;
    }

    // Each state is drawn once and kept. The lock is part of the key, so a free tick and a locked
    // one are two pictures.
    QIcon BoxFor(int state)
    {
        QIcon& box = boxes_[state];
        if (!box.isNull())
            return box;
        QStyleOptionButton option;
        const int size = style()->pixelMetric(QStyle::PM_IndicatorWidth);
        option.rect = QRect(0, 0, size, size);
        const int value = state & ~Tick::Locked;
        option.state = value == Tick::No        ? QStyle::State_Off
                       : value == Tick::Differs ? QStyle::State_NoChange
                                                : QStyle::State_On;
        const bool isLocked = (state & Tick::Locked) != 0;
        if (!isLocked)
            option.state |= QStyle::State_Enabled;
        // With a pixel ratio of 2, a box of 13 gets 26 by 26 pixels, yet the painter still
        // addresses it as 13 by 13: sharp, and no bigger on the screen.
        QPixmap picture(option.rect.size() * devicePixelRatioF());
        picture.setDevicePixelRatio(devicePixelRatioF());
        picture.fill(isLocked ? palette().color(QPalette::Midlight) : QColor(Qt::transparent));
        QPainter painter(&picture);
        if (isLocked) // styles hardly tell such boxes from others
            painter.setOpacity(0.4);
        style()->drawPrimitive(QStyle::PE_IndicatorCheckBox, &option, &painter, this);
        return box = QIcon(picture);
    }

    std::vector<AttributeDisplay> attributes_;
    std::map<int, QIcon> boxes_;
};

CObjectAttributesUserConfigDlg::CObjectAttributesUserConfigDlg(const std::string& group, IQvAttributeConfig& config,
                                                               std::vector<AttributeDisplay>& rows, QWidget* parent)
    : CGDialog(WindowNumber::ObjectAttributesUserConfig, "attributeConfiguration",
               u"Konfiguracja atrybutów dla grupy: "_s + ToQt(group), parent),
      group_(group), config_(config), rows_(rows)
{
    list_ = Make<AttributeList>("attributes", rows);
    auto* defaults = Make<QPushButton>("defaults", u"Domyślne"_s);
    // Otherwise Enter could press this button while it has the focus, instead of the one that
    // stores.
    defaults->setAutoDefault(false);
    connect(defaults, &QPushButton::clicked, this, &CObjectAttributesUserConfigDlg::TakeDefaults);
    qv::Form form(this);
    form.Row(list_);
    form.Buttons({defaults, MakeOk(u"Zapisz"_s), MakeCancel()});
    resize(580, 440);
}

// Only the list changes here; the stored configuration is reset in Apply. After an error the list
// stays as it was.
void CObjectAttributesUserConfigDlg::TakeDefaults()
{
    const auto [defaults, error] = config_.GetDefaultDisplayData(group_);
    if (error.IsError()) {
        DisplayError(error, {.parent = this});
        return;
    }
    list_->SetAttributes(defaults);
    hasDefaults_ = true;
}

CQvError CObjectAttributesUserConfigDlg::Apply()
{
    if (!list_->isModified && !hasDefaults_)
        return {};
    // Fields that differ within a row keep their own choice when rows are saved, but after "Domyślne" they have none.
    CQvError error = hasDefaults_ ? config_.ResetDisplayData(group_) : CQvError();
    // A failed reset ends the matter, so no rows are saved on top of it. The flags are not
    // cleared, so another attempt goes through the same steps.
    if (!error.IsError() && list_->isModified)
        error = config_.SaveDisplayData(group_, list_->Attributes());
    if (!error.IsError())
        rows_ = list_->Attributes();
    return error;
}
