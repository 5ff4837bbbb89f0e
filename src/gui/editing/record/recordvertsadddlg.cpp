/*
 * Finds points by the typed name among the codes in codes_, lets the user step through them and
 * hands the accepted one to chosen_. Typing starts delay_, which ends in Search; Search fills
 * found_, sorts it by distance and sets step_, and ShowPoint fills the fields and the map from the
 * point that step_ selects. When nothing is found, WhyNoneIsFound can give the reason in place of
 * the count. Accepting does not close the dialog but clears the name for the next point.
 */
#include "gui/editing/record/recordvertsadddlg.h"

#include "core/database/geometry.h"
#include "core/selection/numberedpoints.h"
#include "gui/picks/placeofwork.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/qttext.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>

#include <algorithm>

using namespace Qt::StringLiterals;

CRecordVertsAddDlg::CRecordVertsAddDlg(qv::Workplace& place, std::vector<int> codes, Previous previous, Chosen chosen)
    : MapDialog(place, WindowNumber::RecordVertsAdd, "addVertices", u"Dodaj punkt"_s), codes_(std::move(codes)),
      previous_(std::move(previous)), chosen_(std::move(chosen))
{
    const auto show = [this](const char* name) {
        auto* edit = Make<QLineEdit>(name);
        edit->setReadOnly(true);
        return edit;
    };
    name_ = Make<QLineEdit>("name");
    step_ = Make<QSpinBox>("step");
    count_ = Make<QLabel>("found");
    count_->setWordWrap(true);
    count_->setMinimumHeight(4 * fontMetrics().lineSpacing()); // says why none is found
    code_ = show("code");
    code_->setMinimumWidth(260);
    x_ = show("x");
    y_ = show("y");
    side_ = show("side");
    newOnly_ = Make<QCheckBox>("newOnly", u"Tylko &nowy"_s);
    newOnly_->setToolTip(u"Szuka tylko wśród punktów wprowadzonych w tym programie"_s);
    // Set before toggled is connected, so the first search is the one that ends the constructor.
    newOnly_->setChecked(true);
    ok_ = MakeOk();

    qv::Form form(this);
    form.Row(u"Na&zwa:"_s, name_, step_);
    form.Row(count_);
    form.Row(u"Kod:"_s, code_);
    form.Row(u"X:"_s, x_);
    form.Row(u"Y:"_s, y_);
    form.Row(u"Bok:"_s, side_);
    form.Row(newOnly_);
    form.Buttons({ok_, MakeCancel(u"Zamknij"_s)});

    constexpr int pauseInTyping = 200; // milliseconds
    // A new start begins the pause again: five letters typed 100 ms apart bring one search, 200 ms
    // after the last.
    delay_.setSingleShot(true);
    delay_.setInterval(pauseInTyping);
    connect(&delay_, &QTimer::timeout, this, &CRecordVertsAddDlg::Search);
    connect(name_, &QLineEdit::textChanged, this, [this] {
        delay_.start();
        ok_->setEnabled(true); // Enter may come faster than the search
    });
    connect(newOnly_, &QCheckBox::toggled, this, &CRecordVertsAddDlg::Search);
    connect(step_, &QSpinBox::valueChanged, this, &CRecordVertsAddDlg::ShowPoint);
    Search();
}

void CRecordVertsAddDlg::Search()
{
    // The check box and accept search at once; a pause still running would only repeat it.
    delay_.stop();
    found_.clear();
    for (const int number : codes_) {
        const CODESTC& code = *Database().GetRegister().GetCodeByNumber(number);
        if (!code.settings.visible)
            continue;
        for (const OBJHANDLE point : FindPointsByName(Database(), FromQt(name_->text()), code.name))
            if (!newOnly_->isChecked() || IsEntered(point))
                found_.push_back(point);
    }
    const MapObject* from = previous_();
    qv::SortByDistance(Database(), found_, qv::PlaceOfWork(Place().View(), from ? from->position : CQvPoint2()));
    // With nothing found the range is 1 to 1, and Point returns null because index 0 is not below
    // size 0. Three points give steps 1 to 3 for indices 0 to 2.
    step_->setRange(1, std::max(1, static_cast<int>(found_.size())));
    step_->setValue(1);
    step_->setVisible(found_.size() > 1);
    // setValue sends no signal when the step already was 1, though the points behind it are new.
    ShowPoint();
}

bool CRecordVertsAddDlg::IsEntered(OBJHANDLE point) const
{
    return Database().GetLiveObject(point)->flags.Has(ObjectFlag::Entered);
}

const MapObject* CRecordVertsAddDlg::Point() const
{
    const auto index = static_cast<std::size_t>(step_->value() - 1);
    return index < found_.size() ? Database().GetLiveObject(found_[index]) : nullptr;
}

void CRecordVertsAddDlg::ShowPoint()
{
    const MapObject* point = Point();
    const auto metres = [&](double value) {
        return ToQt(qv::Format("%.*lf", Database().GetSettings().coordinateDecimals, value));
    };
    // A single point leaves this text empty, as WhyNoneIsFound is silent once something is found.
    count_->setText(found_.size() > 1 ? u"Punkt %1 z %2."_s.arg(step_->value()).arg(found_.size()) : WhyNoneIsFound());
    code_->setText(point ? ToQt(point->code->name + " - " + point->code->description) : QString());
    x_->setText(point ? metres(point->position.x) : QString());
    y_->setText(point ? metres(point->position.y) : QString());
    const MapObject* from = point ? previous_() : nullptr;
    side_->setText(from ? metres(GetGroundDistance(Database(), from->position, point->position)) : QString());
    ok_->setEnabled(point);
    if (point)
        ShowOnMap({&point->handle, 1});
    else
        ShowOnMap({});
}

QString CRecordVertsAddDlg::WhyNoneIsFound() const
{
    const std::string name = FromQt(name_->text());
    if (!found_.empty() || name.empty())
        return {};
    // Asked without a code, to learn what Search passed over.
    std::vector<OBJHANDLE> others = FindPointsByName(Database(), name, {});
    if (others.empty())
        return u"W robocie nie ma punktu %1."_s.arg(ToQt(name));
    // A hidden one may be right in everything else.
    std::erase_if(others, [this](OBJHANDLE one) { return !Database().GetLiveObject(one)->code->settings.visible; });
    if (others.empty())
        return {};
    // He means the point that he has measured, not a boundary mark of the same number.
    const auto own = std::ranges::find_if(others, [this](OBJHANDLE one) { return IsEntered(one); });
    // An entered point with an allowed code would have been found, so for the user's own point it
    // is the code that stands in the way. Unticking the box would not help, and that advice is
    // skipped.
    const bool isOwnMeant = newOnly_->isChecked() && own != others.end();
    std::string allowed;
    for (const int number : codes_) {
        const CODESTC* code = Database().GetRegister().GetCodeByNumber(number);
        if (!isOwnMeant &&
            std::ranges::any_of(others, [&](OBJHANDLE one) { return Database().GetLiveObject(one)->code == code; }))
            return u"Punkt %1 nie jest nowy. Aby go dodać, odznacz \"Tylko nowy\"."_s.arg(ToQt(name));
        allowed += (allowed.empty() ? "" : ", ") + code->name;
    }
    const MapObject& meant = *Database().GetLiveObject(isOwnMeant ? *own : others.front());
    return u"Punkt %1 ma kod %2, a wierzchołkiem może być tu tylko punkt o kodzie: %3. "
           "Jego miejsce wskaż na mapie."_s.arg(ToQt(name), ToQt(meant.code->name), ToQt(allowed));
}

void CRecordVertsAddDlg::accept()
{
    // Enter came within the pause, so found_ still belongs to the earlier text.
    if (delay_.isActive())
        Search();
    const MapObject* point = Point();
    if (!point)
        return;
    chosen_(point->handle);
    // Clearing starts delay_ through textChanged; the Search that follows stops it and empties the
    // display at once. It also asks previous_ again, now that chosen_ has had the point.
    name_->clear();
    Search();
    qv::LeadTo(name_);
}
