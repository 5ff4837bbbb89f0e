/*
 * Runs the page on which the attributes of an edited object are seen and typed, with buttons that
 * look at it, place it, copy into it or compare it with its earlier version. Changes go into the
 * object through the record's edit, and Refresh brings the page in line with the parts it is told
 * of: a new object builds the form anew, anything else renews only the values. The form has to be
 * built before the fields show it. Commands that need the map are coroutines, which put the window
 * aside until they end.
 */
#include "gui/editing/record/recordattributesdlg.h"

#include "core/attributes/attributes.h"
#include "core/database/faults.h"
#include "core/database/geometry.h"
#include "core/editing/diffobjectengine.h"
#include "core/editing/dividedrelations.h"
#include "core/editing/objectparts.h"
#include "core/editing/removal.h"
#include "core/editing/vertexedit.h"
#include "core/editing/vertexlists.h"
#include "core/register/coderegister.h"
#include "gui/editing/record/attributefields.h"
#include "gui/editing/record/objectattributesuserconfigdlg.h"
#include "gui/map/highlight.h"
#include "gui/shell/documentdrawing.h"
#include "gui/shell/services/recordmoredlg.h"
#include "gui/shell/services/report.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/controls/menubutton.h"
#include "qvcontrols/dialogs/errordlg.h"

#include <QApplication>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

constexpr CodeTypes pointsAndTexts = CodeType::Point | CodeType::Text;

// Of which kind another object must be for its parts to fit.
CodeTypes TypesLike(const MapObject& object)
{
    switch (object.Kind()) {
    case ObjectKind::Point:
        return pointsAndTexts;
    case ObjectKind::Line:
    case ObjectKind::Area:
        return qv::LinesAndAreas;
    default:
        return object.code->type;
    }
}

} // namespace

// LayOut and the connections use the controls, so MakeControls comes first.
CRecordAttributesDlg::CRecordAttributesDlg(qv::RecordFrame& record, QWidget* parent)
    : RecordPage(record, parent), form_(record.Edit())
{
    MakeControls();
    LayOut();
    connect(show_, &QPushButton::clicked, this,
            [this] { Look(Object(), Place().Document().GetSettings().markColour, false); });
    connect(zoom_, &QPushButton::clicked, this,
            [this] { Look(Object(), Place().Document().GetSettings().markColour, true); });
    connect(pick_, &QPushButton::clicked, this, [this] { PickPlace(); });
    connect(copy_, &QPushButton::clicked, this, [this] { CopyFromObject(); });
    connect(configure_, &QPushButton::clicked, this, &CRecordAttributesDlg::Configure);
    // The menu hands back the number given to AddCommand, which is a Change cast to int, so the
    // cast here undoes that one.
    connect(changes_, &CQvMenuButton::commandChosen, this, [this](int command) { Run(static_cast<Change>(command)); });
}

void CRecordAttributesDlg::MakeControls()
{
    icon_ = new QLabel(this);
    code_ = new QLineEdit(this);
    code_->setObjectName(u"code"_s);
    code_->setReadOnly(true);
    // The fields keep a reference to form_, so they show whatever BuildForm last put there.
    fields_ = new qv::AttributeFields(
        form_, [this](const FIELDDEFSTC& field) { return Beginning(field); }, this);
    fields_->setObjectName(u"fields"_s);
    const auto button = [this](const char* name, const QString& text, const QString& tip) {
        QPushButton* made = MakeButton(name, text);
        made->setToolTip(tip);
        return made;
    };
    show_ = button("show", u"&Pokaż>"_s, u"Pokaż obiekt na mapie"_s);
    zoom_ = button("zoom", u"&Zoom>"_s, u"Pokaż obiekt w powiększeniu"_s);
    pick_ = button("pick", u"&Graficznie>"_s, u"Wskaż położenie na mapie"_s);
    copy_ = button("copy", u"&Skopiuj>"_s, u"Przejmij dane wskazanego obiektu"_s);
    changes_ = new CQvMenuButton(CQvMenuButton::DropDown, this);
    changes_->setText(u"Zmiany"_s);
    changes_->setObjectName(u"changes"_s);
    changes_->setToolTip(u"Porównaj z obiektem sprzed zmian"_s);
    changes_->AddCommand(static_cast<int>(Change::Show), u"&Pokaż>"_s);
    changes_->AddCommand(static_cast<int>(Change::Mark), u"&Zaznacz>"_s);
    changes_->AddCommand(static_cast<int>(Change::Differences), u"&Różnice..."_s);
    changes_->AddCommand(static_cast<int>(Change::RevertGeometry), u"&Wycofaj zmiany geometrii"_s);
    configure_ = button("configure", u"Konf. atryb."_s, u"Wybierz, które atrybuty są widoczne"_s);
}

void CRecordAttributesDlg::LayOut()
{
    auto* grid = new QGridLayout(this);
    auto* heading = new QHBoxLayout;
    heading->addWidget(icon_);
    heading->addWidget(new QLabel(u"Kod:"_s, this));
    heading->addWidget(code_, 1);
    grid->addLayout(heading, 0, 0, 1, 2);
    const std::initializer_list<QWidget*> buttons{show_, zoom_, pick_, copy_, changes_, configure_};
    // The fields span one row more than there are buttons. With six buttons they take rows 1 to 7,
    // the buttons take 1 to 6, and `line` ends at 7, the empty row that gets the stretch and keeps
    // the buttons together at the top.
    grid->addWidget(fields_, 1, 0, static_cast<int>(buttons.size()) + 1, 1);
    int line = 1;
    for (QWidget* button : buttons) {
        button->setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Fixed);
        grid->addWidget(button, line++, 1);
    }
    grid->setRowStretch(line, 1);
    grid->setColumnStretch(0, 1);
    // Whoever gives the page the focus gives it to the fields.
    setFocusProxy(fields_);
}

// --- The form

std::string CRecordAttributesDlg::Beginning(const FIELDDEFSTC& field) const
{
    if (!Edit().IsNew())
        return {};
    if (qv::EqualNoCase(field.name, SystemField::X))
        return Place().Document().GetXEntryPrefix().value_or(std::string());
    if (qv::EqualNoCase(field.name, SystemField::Y))
        return Place().Document().GetYEntryPrefix().value_or(std::string());
    return {};
}

// Whatever was typed but not yet taken into the object is lost here, because ShowForm forgets it.
// Callers that want to keep it take it first, as Configure does.
void CRecordAttributesDlg::BuildForm()
{
    form_.Build(CAttributeConfigInterface(Database().GetRegister()), IsEditable());
    fields_->ShowForm();
    if (!isHidden()) // else another page has the keyboard
        fields_->FocusFirstEmpty();
}

// A change of the whole object covers all the others, so it returns early. For vertices the
// measures are renewed before ShowValues, or the fields would show those of the former shape.
void CRecordAttributesDlg::Refresh(qv::EditedParts parts)
{
    if (parts.Has(qv::EditedPart::Object)) {
        const CODESTC& code = *Object().code;
        icon_->setPixmap(icons_.Get(Object()).pixmap(16, 16));
        code_->setText(ToQt(code.name + " - " + code.description));
        code_->setCursorPosition(0);
        BuildForm();
        UpdateButtons();
        return;
    }
    if (parts.Has(qv::EditedPart::Vertices) && IsEditable())
        ShowMeasures();
    fields_->ShowValues();
}

// Of the shape that will be stored: only there are holes told from outlines. What he drew stays as it is, and no part
// of the object is edited by it.
void CRecordAttributesDlg::ShowMeasures()
{
    ChangeObject({}, [this](MapObject& object) {
        // Copies, not references: the object is moved from in the next statement, and these are
        // put back once the measures are taken.
        const qv::StoredVertices visible = object.Parts().visible, primary = object.Parts().primary;
        object = qv::Normalized(Database(), std::move(object));
        RefreshMeasures(Database(), object);
        ObjectParts& parts = object.EditParts();
        parts.visible = visible;
        parts.primary = primary;
    });
}

void CRecordAttributesDlg::UpdateButtons()
{
    const ObjectKind kind = Object().Kind();
    const bool hasGeometry = kind != ObjectKind::Info;
    show_->setEnabled(hasGeometry);
    zoom_->setEnabled(hasGeometry);
    pick_->setEnabled(IsEditable() && kind == ObjectKind::Point);
    copy_->setEnabled(IsEditable() && hasGeometry);
    changes_->setVisible(!Edit().IsNew());
    // Original gives null when there is no earlier version, which turns the button off.
    changes_->setEnabled(Original());
    changes_->EnableMenuItem(static_cast<int>(Change::RevertGeometry), IsEditable() && hasGeometry);
}

// A record that only shows has nothing to commit and never holds the caller up.
bool CRecordAttributesDlg::CommitFields()
{
    if (!IsEditable())
        return true;
    CatchUp();
    return fields_->Commit();
}

void CRecordAttributesDlg::FocusFault()
{
    fields_->FocusFault();
}

void CRecordAttributesDlg::ShowFault(const qv::EditFinding& finding)
{
    // Duplicates are led to the number, a wrong position to one of its coordinates, and anything
    // else to the field that the message names.
    if (finding.of == qv::EditFinding::Of::Duplicates)
        return fields_->FocusField(SystemField::Number);
    if (finding.error.GetCode() != qv::faults::WrongPosition)
        return fields_->FocusNamed(finding.error.GetMessageExt());
    const CQvUcs& ucs = Database().GetJob().ucs;
    const CQvPoint2& place = Object().position;
    // Here x runs from bottom to top and y from left to right. If both ranges were 0 to 100, the
    // place (50, 300) would lead to Y, while (300, 50) and (300, 300) lead to X; X is also taken
    // when both are within range.
    const bool isXRight = place.x >= ucs.GetBottom() && place.x <= ucs.GetTop();
    const bool isYRight = place.y >= ucs.GetLeft() && place.y <= ucs.GetRight();
    fields_->FocusField(isXRight && !isYRight ? SystemField::Y : SystemField::X);
}

// --- The map

qv::MapSteps CRecordAttributesDlg::Look(MapObject object, qv::Colour colour, bool zooms)
{
    const auto shown = std::make_shared<qv::Highlight>(Place().View(), Database(), object, colour);
    // Lives in the coroutine's frame, so it lasts through the wait for the map and ends with the
    // coroutine, whichever way that goes.
    const qv::Suspended hidden(*window());
    shown->BringIntoView(zooms);
    co_await Map().Look(shown);
}

qv::MapSteps CRecordAttributesDlg::PickPlace()
{
    const qv::Suspended hidden(*window());
    qv::PointAsk ask;
    ask.prompt = u"Wskaż xy lub punkt:"_s;
    ask.from = Object().position;
    const std::optional<qv::PickedPoint> picked = co_await Map().PickPoint(ask);
    // Nothing picked means nothing changed: the edit is not even touched.
    if (picked)
        Edit().Change(qv::EditedPart::Values, [&](MapObject& object) { object.position = picked->Place(Database()); });
}

qv::MapSteps CRecordAttributesDlg::CopyFromObject()
{
    const qv::Suspended hidden(*window());
    qv::ObjectAsk ask;
    ask.prompt = u"Wskaż obiekt"_s;
    ask.filter.codeTypes = TypesLike(Object());
    std::optional<OBJHANDLE> picked = co_await Map().PickObject(ask);
    // Copying an object into itself is refused by asking again, until another one is picked or the
    // user gives up.
    while (picked && *picked == Object().handle) {
        QApplication::beep();
        ask.prompt = u"To jest edytowany obiekt. Wskaż inny obiekt"_s;
        picked = co_await Map().PickObject(ask);
    }
    if (const MapObject* source = picked ? Database().GetLiveObject(*picked) : nullptr) {
        // Taken before TakeParts puts the source's relations in their place. They are needed again
        // only if the source stays, whether by the user's answer or because it may not be removed.
        const std::vector<OBJRELSTC> own = Object().Parts().relations;
        TakeParts(*source);
        if (!OfferToDrop(*source))
            Edit().Change(qv::EditedPart::Relations, [&](MapObject& object) { qv::KeepOwnPartners(own, object); });
    }
}

void CRecordAttributesDlg::TakeParts(const MapObject& source)
{
    ObjectPartSet parts = ObjectPart::Number | ObjectPart::Values | ObjectPart::Relations | ObjectPart::JobNumber;
    // An object whose place is given keeps it; of the source it takes only the rest.
    if (!HasGivenPlace())
        parts |= ObjectPart::Geometry;
    Edit().Change(qv::EditedPart::Values | qv::EditedPart::Vertices | qv::EditedPart::Relations,
                  [&](MapObject& object) {
                      // The height is one of the values, so the copy overwrites it although the
                      // geometry is left out. If the place is given with 102.50 and the source has
                      // 98.10, then 102.50 is put back; an empty height leaves 98.10.
                      const std::string height(object.ValueOf(SystemField::Height));
                      object = CopyObjectParts(Database(), std::move(object), source, parts);
                      if (HasGivenPlace() && !height.empty())
                          SetAttrValue(Database(), object, SystemField::Height, height);
                  });
    // Needed besides the change itself, since renewing the values alone would leave half-typed
    // text standing over the copied ones.
    BuildForm();
}

// The copy exists only in this window yet, so its source goes no sooner than the copy is stored.
bool CRecordAttributesDlg::OfferToDrop(const MapObject& source)
{
    const bool isOwn = Database().GetObjectRights(source).Has(CodeRight::Erase);
    const qv::Removal how = isOwn ? qv::Removal::Erase : qv::Removal::Remove;
    // A source that could not go in the end is not offered, and the caller treats this like a No.
    if (qv::CheckRemoval(Database(), source, how).IsError())
        return false;
    const QString question = isOwn ? u"Czy skasować skopiowany obiekt?"_s : u"Czy usunąć skopiowany obiekt?"_s;
    if (!QvAskYesNo(question + u"\nStanie się to razem z zapisaniem edytowanego obiektu."_s, QvButton::No))
        return false;
    // The action runs later, so it holds the handle and looks the object up again; a pointer or
    // reference to the source might no longer be good by then.
    Edit().AddCompanion({[object = source.handle, how](CGDatabase& database) {
                             const MapObject* there = database.GetLiveObject(object);
                             const bool isGone = !there || !there->active; // by another way meanwhile
                             return isGone ? CQvError() : qv::TakeOut(database, object, how);
                         },
                         source.handle});
    return true;
}

void CRecordAttributesDlg::Configure()
{
    const TABLESTC* table = Object().code->table;
    if (!table)
        return;
    // TakeTyped and not Commit: a required value that is still missing need not keep the user from
    // choosing attributes.
    if (!fields_->TakeTyped()) // the form is built anew
        return FocusFault();
    CAttributeConfigInterface config(Database().GetRegister());
    std::vector<AttributeDisplay> rows = config.GetDisplayData(table->name);
    // The dialog holds references to config and rows; both outlive it because exec returns only
    // when it is closed.
    if (CObjectAttributesUserConfigDlg(table->name, config, rows, window()).exec() == QDialog::Accepted)
        BuildForm();
}

// --- The version from before the changes

const MapObject* CRecordAttributesDlg::Original() const
{
    // Looked up at each call, so an earlier version that is no longer live gives null and not a
    // stale pointer.
    return Object().original ? Database().GetLiveObject(Object().original) : nullptr;
}

// The original is asked for again, as it may have gone since the button was last enabled.
void CRecordAttributesDlg::Run(Change command)
{
    const MapObject* original = Original();
    if (!original)
        return;
    const qv::Colour colour = Place().Document().GetSettings().auxiliaryMarkColour;
    switch (command) {
    case Change::Show:
        // With Ctrl held down the earlier version opens in a window of its own instead of being
        // shown on the map.
        if (QApplication::keyboardModifiers().testFlag(Qt::ControlModifier))
            CRecordMoreDlg::Show(Place().Document(), original->handle, window());
        else
            Look(*original, colour, false);
        break;
    case Change::Mark:
        if (auto mark = qv::MarkOf(Database(), *original, colour))
            qv::AddToDrawing(Place().Document(), qv::MarkLayer, std::move(*mark));
        break;
    case Change::Differences:
        if (const auto [page, error] = WriteComparison(Database(), *original, Object()); error.IsError())
            DisplayError(error, {.parent = window()});
        else
            qv::ShowReport(page);
        break;
    case Change::RevertGeometry:
        RevertGeometry(*original);
        break;
    }
}

void CRecordAttributesDlg::RevertGeometry(const MapObject& original)
{
    // The menu item is enabled by the object's own kind alone, so a version of another kind is
    // turned away here.
    if (!IsEditable() || original.Kind() != Object().Kind())
        return;
    if (Object().Kind() != ObjectKind::Point) {
        qv::VertexEdit(Edit()).RevertGeometry();
        return;
    }
    // A point has no vertices to put back. Its place is the position together with the height,
    // which is kept as an attribute, so both return in one change.
    Edit().Change(qv::EditedPart::Values, [&](MapObject& object) {
        object.position = original.position;
        SetAttrValue(Database(), object, SystemField::Height, original.ValueOf(SystemField::Height));
    });
}
