#include "gui/editing/record/objectattributesuserconfigdlg.h"

#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/lists/qvlistctrlex.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QPainter>
#include <QPushButton>
#include <QStyleOptionButton>

#include <map>

using namespace Qt::StringLiterals;

namespace {

using Tick = AttributeDisplay;

int Toggled(int state, bool ticks)
{
    return (state & Tick::Locked) != 0 ? state : ticks;
}

} // namespace

class CObjectAttributesUserConfigDlg::AttributeList : public CQvListCtrlEx
{
public:
    AttributeList(std::vector<AttributeDisplay> attributes, QWidget* parent) : CQvListCtrlEx(parent)
    {
        InsertColumn({.title = u"Nazwa atrybutu"_s, .width = 330});
        InsertColumn({.title = u"Widoczny"_s, .width = 80});
        InsertColumn({.title = u"Nieczyszczony"_s, .width = 100});
        SetActivePictures(true);
        SetAttributes(std::move(attributes));
    }

    void SetAttributes(std::vector<AttributeDisplay> attributes)
    {
        attributes_ = std::move(attributes);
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

    bool isModified = false;

protected:
    // Of several selected rows all get the opposite of what the clicked one had.
    void OnChangeCheckState(int row, int column) override
    {
        if (column == NameColumn)
            return;
        int AttributeDisplay::*state = StateOf(column);
        const bool ticks = (attributes_[static_cast<std::size_t>(GetIndex(row))].*state & ~Tick::Locked) != Tick::Yes;
        for (const int selected : GetSelected()) {
            int& value = attributes_[static_cast<std::size_t>(selected)].*state;
            const int next = Toggled(value, ticks);
            isModified |= next != value;
            value = next;
        }
    }

    void keyPressEvent(QKeyEvent* event) override
    {
        if (event->key() != Qt::Key_Space || GetFocusedRow() < 0)
            return CQvListCtrlEx::keyPressEvent(event);
        OnChangeCheckState(GetFocusedRow(), VisibleColumn);
        Refresh();
    }

private:
    enum Column
    {
        NameColumn,
        VisibleColumn,
        KeptColumn
    };
    static int AttributeDisplay::*StateOf(int column)
    {
        return column == VisibleColumn ? &AttributeDisplay::visible : &AttributeDisplay::notCleared;
    }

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
        if ((state & Tick::Locked) == 0)
            option.state |= QStyle::State_Enabled;
        QPixmap picture(option.rect.size() * devicePixelRatioF());
        picture.setDevicePixelRatio(devicePixelRatioF());
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        style()->drawPrimitive(QStyle::PE_IndicatorCheckBox, &option, &painter, this);
        return box = QIcon(picture);
    }

    std::vector<AttributeDisplay> attributes_;
    std::map<int, QIcon> boxes_;
};

CObjectAttributesUserConfigDlg::CObjectAttributesUserConfigDlg(const std::string& group, IQvAttributeConfig& config,
                                                               std::vector<AttributeDisplay>& rows, QWidget* parent)
    : CGDialog(1791, "attributeConfiguration", u"Konfiguracja atrybutów dla grupy: "_s + ToQt(group), parent),
      group_(group), config_(config), rows_(rows)
{
    list_ = Make<AttributeList>("attributes", rows);
    auto* defaults = Make<QPushButton>("defaults", u"Domyślne"_s);
    defaults->setAutoDefault(false);
    connect(defaults, &QPushButton::clicked, this, &CObjectAttributesUserConfigDlg::TakeDefaults);
    qv::Form form(this);
    form.Row(list_);
    form.Buttons({defaults, MakeOk(u"Zapisz"_s), MakeCancel()});
    resize(580, 440);
}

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
    CQvError error =
        list_->isModified ? config_.SaveDisplayData(group_, list_->Attributes()) : config_.ResetDisplayData(group_);
    if (!error.IsError())
        rows_ = list_->Attributes();
    return error;
}
