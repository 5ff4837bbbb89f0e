/*
 * Lets the user settle, part by part, which of two versions of an object goes into the merged one,
 * while an update waits for the answer. The radio buttons and both lists write into the
 * VersionMerge at once, and ChoiceMade then brings the other controls and an open preview into
 * line with it. RegisterVersionMerge gives the workplace a function that shows the dialog, waits
 * in an event loop of its own and returns whether the user accepted.
 */
#include "gui/editing/merge/mergeobjectdlg.h"

#include "gui/editing/merge/mergelists.h"
#include "gui/editing/record/record.h"
#include "gui/picks/mapasker.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/controls/menubutton.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/kit/busy.h"

#include <QButtonGroup>
#include <QEventLoop>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QTimer>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

QString TitleFor(const qv::VersionMerge::Turn& turn)
{
    const QString title = u"Porównanie danych w obiekcie"_s;
    // The position is added only when there are several objects: the second of three gives "(2 z
    // 3)".
    return turn.count > 1 ? title + u" (%1 z %2)"_s.arg(turn.number).arg(turn.count) : title;
}

} // namespace

CMergeObjectDlg::CMergeObjectDlg(qv::Workplace& place, qv::VersionMerge& merge, std::size_t decisions)
    : CGDialog(WindowNumber::MergeObject, "mergeObject", TitleFor(merge.GetTurn()), &place.Frame()), place_(place),
      merge_(merge), decisions_(decisions)
{
    qv::Form form(this);
    AddVersions(form);
    AddGeometry(form);
    AddLists(form);
    auto* view = Make<QPushButton>("view", u"Przeglądaj..."_s);
    // Push buttons in a QDialog are auto-default, so without this Enter could open the preview
    // instead of saving.
    view->setAutoDefault(false);
    connect(view, &QPushButton::clicked, this, &CMergeObjectDlg::ShowResult);
    form.Buttons({view, MakeOk(u"Zapisz"_s), MakeCancel()});
    // There the choice is made, with the space bar, too.
    if (!merge_.GetAttributes().empty()) {
        attributes_->SelectRow(0);
        attributes_->setFocus();
    } else if (merge_.CanChooseGeometry()) {
        (merge_.GetGeometryVersion() == qv::Version::Current ? geometry_.first : geometry_.second)->setFocus();
    }
    resize(760, 560);
}

std::pair<QRadioButton*, QRadioButton*> CMergeObjectDlg::MakeChoice(const char* name, const QString& current,
                                                                    const QString& received, qv::Version chosen,
                                                                    bool isFree, std::function<void(qv::Version)> take)
{
    // Radio buttons with the same parent exclude one another by default. Without a group for each
    // pair, choosing a geometry would uncheck the chosen code.
    auto* group = new QButtonGroup(this);
    const auto make = [&](const QString& text, qv::Version version) {
        // The name tells which version was chosen when the dialog opened and does not follow later
        // clicks. With "geometry" and Received chosen, the buttons are "geometryOther" and
        // "geometryTaken".
        auto* button = Make<QRadioButton>((std::string(name) + (version == chosen ? "Taken" : "Other")).c_str(), text);
        group->addButton(button);
        button->setChecked(version == chosen);
        button->setEnabled(isFree);
        // The merge has to take the choice before ChoiceMade reads it back. `clicked` is not
        // emitted by setChecked, so the call there does not lead back here.
        connect(button, &QRadioButton::clicked, this, [this, take, version] {
            take(version);
            ChoiceMade();
        });
        return button;
    };
    const std::pair both{make(current, qv::Version::Current), make(received, qv::Version::Received)};
    return both;
}

void CMergeObjectDlg::AddVersions(qv::Form& form)
{
    const auto show = [this](const char* name, const std::string& text) {
        auto* edit = Make<QLineEdit>(name, ToQt(text));
        edit->setReadOnly(true);
        return edit;
    };
    const auto describe = [](const CODESTC& code) {
        return code.description.empty() ? code.name : code.name + " - " + code.description;
    };
    const auto [current, received] =
        MakeChoice("code", u"Kod bieżący: "_s, u"Kod z pliku: "_s, merge_.GetCodeVersion(), merge_.CanChooseCode(),
                   [this](qv::Version version) { merge_.TakeCode(version); });
    for (QRadioButton* button : {current, received})
        button->setMinimumWidth(std::max(current->sizeHint().width(), received->sizeHint().width()));
    const MapObject& object = merge_.GetCurrent();
    form.Row(current, show("currentCode", describe(*object.code)));
    form.Row(received, show("receivedCode", describe(*merge_.GetReceived().code)));
    form.Row(u"Nazwa: "_s, show("name", place_.Database().GetObjectName(object)));
    form.Row(u"Identyfikator: "_s, show("identifier", std::string(object.ValueOf(SystemField::Identifier))));
}

void CMergeObjectDlg::AddGeometry(qv::Form& form)
{
    auto* state = new QLabel(merge_.HasEqualGeometry() ? u"GEOMETRIA - brak różnic"_s : u"GEOMETRIA - zmieniona"_s);
    auto* show = Make<CQvMenuButton>("geometry", CQvMenuButton::DropDown);
    show->setText(u"&Geometria"_s);
    // Command numbers are the enum values plus one, here 1 to 3, and the handler below takes the
    // one off again.
    show->AddCommand(static_cast<int>(Shown::Current) + 1, u"Pokaż geom. z &bazy>"_s);
    show->AddCommand(static_cast<int>(Shown::Received) + 1, u"Pokaż geom. z &pliku>"_s);
    show->AddCommand(static_cast<int>(Shown::Both) + 1, u"Pokaż obie &geom.>"_s);
    connect(show, &CQvMenuButton::commandChosen, this,
            [this](int command) { ShowGeometry(static_cast<Shown>(command - 1)); });
    geometry_ = MakeChoice("geometry", u"Weź geometrię bieżącą"_s, u"Weź geometrię z pliku aktualizacyjnego"_s,
                           merge_.GetGeometryVersion(), merge_.CanChooseGeometry(),
                           [this](qv::Version version) { merge_.TakeGeometry(version); });
    form.Row(state, show);
    form.Row(geometry_.first, geometry_.second);
}

void CMergeObjectDlg::AddLists(qv::Form& form)
{
    attributes_ = Make<CMergeAttributeList>("attributes", merge_);
    relations_ = Make<CMergeRelationList>("relations", merge_);
    form.Text(u"Różnice w ATRYBUTACH: "_s);
    form.Row(attributes_);
    form.Text(u"Różnice w RELACJACH: "_s);
    form.Row(relations_);
    connect(attributes_, &CMergeAttributeList::choiceMade, this, &CMergeObjectDlg::ChoiceMade);
    connect(relations_, &CMergeRelationList::choiceMade, this, &CMergeObjectDlg::ChoiceMade);
}

qv::MapSteps CMergeObjectDlg::ShowGeometry(Shown shown)
{
    const DocumentSettings& settings = place_.Document().GetSettings();
    std::vector<qv::Highlight::Shape> shapes;
    // Each test leaves out one version, so Both passes the two of them and draws the shapes in
    // different colours.
    if (shown != Shown::Received)
        shapes.push_back({merge_.GetCurrent(), settings.markColour});
    if (shown != Shown::Current)
        shapes.push_back({merge_.GetReceived(), settings.auxiliaryMarkColour});
    // Lives in the coroutine's frame across the co_await, so the dialog stays away until the look
    // at the map has ended.
    const qv::Suspended hidden(*this);
    auto highlight = std::make_shared<qv::Highlight>(place_.View(), place_.Database(), shapes);
    highlight->BringIntoView(true);
    co_await qv::MapAsker(place_, this).Look(std::move(highlight));
}

void CMergeObjectDlg::ShowResult()
{
    // An earlier preview was built from older choices and would otherwise stay open beside the new
    // one.
    for (QDialog* open : findChildren<QDialog*>(u"record"_s))
        open->close();
    // Build runs now, so the record shows the choices of this moment; later ones reach it only
    // through RefreshResult.
    qv::RecordRequest request{.mode = qv::RecordMode::View, .prepared = merge_.Build(), .opener = this};
    OpenRecord(place_, std::move(request));
}

// One choice can affect others, as when the chosen code has no place for an attribute or a
// relation. The geometry button is therefore set from the merge and not from the click, and both
// lists are drawn again.
void CMergeObjectDlg::ChoiceMade()
{
    (merge_.GetGeometryVersion() == qv::Version::Current ? geometry_.first : geometry_.second)->setChecked(true);
    attributes_->Refresh();
    relations_->Refresh();
    RefreshResult();
}

void CMergeObjectDlg::RefreshResult()
{
    // Visibility is tested because a closed record can remain among the children. Without a
    // visible one nothing opens, so a choice never brings up a preview by itself.
    const QList<QDialog*> records = findChildren<QDialog*>(u"record"_s);
    if (std::ranges::any_of(records, &QWidget::isVisible))
        ShowResult();
}

// Some desktops put a modal window that comes back above what was opened from it.
void CMergeObjectDlg::showEvent(QShowEvent* event)
{
    CGDialog::showEvent(event);
    // With a delay of 0 this runs once control is back in the event loop, after the window has
    // been shown. As `this` is the context, the call is dropped if the dialog is destroyed first.
    QTimer::singleShot(0, this, &CMergeObjectDlg::RefreshResult);
}

// Whoever gives up here gives up the whole update.
void CMergeObjectDlg::reject()
{
    // Asked only if something of the current version is taken. Yes turns the cancelling into
    // saving, while No does not leave yet but goes on to the test below.
    if (merge_.Takes(qv::Version::Current) &&
        QvAskYesNo(u"Obiekt został zmieniony, czy chcesz zapisać modyfikacje?"_s, QvButton::Yes))
        return accept();
    const QString question = u"Przerwać całą aktualizację?\n\n"
                             "Liczba podjętych już decyzji, które przepadną: %1.\n"
                             "Mapa będzie taka jak przed aktualizacją."_s;
    // With no earlier decisions to lose, the dialog closes without this question. Otherwise only
    // Yes closes it, and any other answer leads back to the comparison with the choices intact.
    if (decisions_ == 0 ||
        QvMessageBox(question.arg(decisions_), {.icon = QvIcon::Warning,
                                                .buttons = {{QvButton::Yes, u"&Przerwij aktualizację"_s},
                                                            {QvButton::Cancel, u"&Wróć do porównania"_s}},
                                                .defaultButton = QvButton::Cancel}) == QvButton::Yes)
        CGDialog::reject();
}

// The window hides while the user looks at the map. The update waits in the middle of its work, so that nothing but the
// map may react then.
void qv::RegisterVersionMerge(Workplace& place)
{
    place.SetVersionChooser([&place](VersionMerge& merge, std::size_t decisions) {
        // Locals are destroyed in reverse order, so the dialog goes first and the view stays busy
        // until the choice is over.
        const Busy updating(&place.View());
        const NormalCursor normalCursor;
        CMergeObjectDlg dialog(place, merge, decisions);
        dialog.setWindowModality(Qt::ApplicationModal);
        // QDialog::exec would return as soon as the dialog is hidden, which happens whenever the
        // user looks at the map. This loop ends only on `finished`, which hiding does not emit.
        QEventLoop choosing;
        QObject::connect(&dialog, &QDialog::finished, &choosing, &QEventLoop::quit);
        dialog.show();
        choosing.exec();
        return dialog.result() == QDialog::Accepted;
    });
}
