/*
 * Reads a field book file into records_, lets the user correct the list, finds coordinates of
 * known points, computes the measured ones and opens the way to storing them. A file enters
 * through ChooseFile or FileTyped, which both end in LoadFile. Loading, completing and computing
 * report their outcome through ListChanged, which sets isComputed_, shows the list anew and
 * refreshes the buttons; storing is enabled only while isComputed_ holds. The free functions at
 * the top turn results into the messages that Compute and CompleteCoordinates show, and they name
 * records by their index in records_.
 */
#include "gui/fieldbook/greadregisterfile.h"

#include "core/coretext.h"
#include "core/fieldbook/completion.h"
#include "core/fieldbook/merging.h"
#include "core/fieldbook/tacheometry.h"
#include "core/register/offices.h"
#include "gui/fieldbook/observationlist.h"
#include "gui/shell/workplace.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/filedialog.h"
#include "qvcontrols/kit/busy.h"
#include "qvcontrols/lists/emptyhint.h"

#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QStatusBar>

#include <algorithm>
#include <ranges>

using namespace Qt::StringLiterals;

namespace {

// The label follows from the extension, and an extension not listed here counts as text. The
// second type has no extension and lets the user see files named differently.
std::vector<QvFileType> FileTypes(const qv::FieldBookFormat& format)
{
    // The length is passed along, so the extension needs no terminating zero.
    const QString extension = QString::fromLatin1(format.extension.data(), qsizetype(format.extension.size()));
    const QString text = extension == u"gts7"_s  ? u"Pliki GTS-7"_s
                         : extension == u"db"_s  ? u"Pliki Paradox"_s
                         : extension == u"300"_s ? u"Pliki Nikon 300"_s
                         : extension == u"400"_s ? u"Pliki Nikon 400"_s
                         : extension == u"dat"_s ? u"Pliki Geodimeter"_s
                                                 : u"Pliki tekstowe"_s;
    return {{text, extension}, {u"Wszystkie pliki"_s, {}}};
}

bool HasStations(const qv::Observations& records)
{
    return std::ranges::any_of(records,
                               [](const REGISTERDATA_STC& record) { return record.kind == RegisterKind::Station; });
}

// Nothing is left to compute, also without a station that could be oriented.
bool HaveAllCoordinates(const qv::Observations& records)
{
    const auto isMeasured = [](const REGISTERDATA_STC& record) { return record.kind == RegisterKind::Measured; };
    // The first test is needed because all_of is true when nothing matches: an empty list, or one
    // with stations alone, would otherwise count as complete.
    return std::ranges::any_of(records, isMeasured) &&
           std::ranges::all_of(records, [&](const REGISTERDATA_STC& record) {
               return !isMeasured(record) || qv::HasCoordinates(record);
           });
}

// Gives code and number of each named record: "A 12, 13" for one record with code A and one
// without a code. The indexes must be valid in records.
std::string Names(const qv::Observations& records, const std::vector<std::size_t>& named)
{
    constexpr std::size_t mostNames = 20;
    std::string names;
    for (std::size_t i = 0; i < std::min(mostNames, named.size()); ++i) {
        const REGISTERDATA_STC& record = records[named[i]];
        names += (i > 0 ? ", " : "") + record.code + (record.code.empty() ? "" : " ") + record.number;
    }
    // The dots appear only when something was left out: 20 names are shown in full, of 21 the
    // first 20 and then the dots.
    return named.size() > mostNames ? names + ", ..." : names;
}

std::string PlaceText(std::string_view x, std::string_view y, std::string_view h)
{
    // Dereferences without a test, so x and y must be numbers. Only h may be missing, and it is
    // tested before this is called for it.
    const auto text = [](std::string_view value) { return qv::FormatFixed(*qv::NumberIn(value), 2); };
    return "X = " + text(x) + ", Y = " + text(y) + (qv::NumberIn(h) ? ", H = " + text(h) : std::string());
}

// Typed coordinates stay, but nobody else would find an error in them.
std::string Differences(const qv::Observations& records, const std::vector<qv::MapDifference>& differences)
{
    constexpr std::size_t mostNames = 8;
    if (differences.empty())
        return {};
    // The count covers all differences, though only the first eight are written out below.
    std::string told = qv::Format("Współrzędne na liście są inne niż na mapie: %i.\n"_pl, differences.size());
    for (const auto& [record, onMap, distance] : differences | std::views::take(mostNames)) {
        const REGISTERDATA_STC& point = records[record];
        told += qv::Format("%s: %s\n     na mapie: %s (%.2lf m dalej)\n"_pl, Names(records, {record}),
                           PlaceText(point.x, point.y, point.h), PlaceText(onMap.x, onMap.y, onMap.h), distance);
    }
    // Ends with an empty line, so that the next part of the message stands apart; the other parts
    // do the same.
    return told + (differences.size() > mostNames ? "...\n\n" : "\n");
}

// Neither the list nor the map will ever have their places.
std::string TellFreeStations(const qv::Observations& records, const std::vector<std::size_t>& free,
                             const qv::FieldBookFormat& format)
{
    constexpr int geodimeter = 16, pentax = 17; // which networks do not read
    if (free.empty())
        return {};
    // The stations are told for every format; the advice that follows is added only where the
    // other command can read the same file.
    std::string told = qv::Format("Stanowiska swobodne, z których widać znane punkty: %i.\n%s\n"_pl, free.size(),
                                  Names(records, free));
    if (format.number != geodimeter && format.number != pentax)
        told += "Ich miejsca obliczy z tego samego pliku polecenie 'Wprowadzanie > Wcięcie dowolne'. Zapisz je w bazie "
                "jako punkty osnowy i wróć tutaj.\n"_pl;
    return told + "\n";
}

// What the user has to know of the known points; empty when all went well.
std::string Troubles(const qv::Observations& records, const qv::Completion& result,
                     const std::vector<std::size_t>& free, const qv::FieldBookFormat& format)
{
    std::vector<std::size_t> unknown;
    // set_difference needs both lists in ascending order. With missing 2, 5, 7 and ambiguous 5 it
    // leaves 2 and 7.
    std::ranges::set_difference(result.missing, result.ambiguous, std::back_inserter(unknown));
    // Points with namesakes and free stations have paragraphs of their own. Left here, they would
    // be told twice, the second time with advice that does not fit them.
    std::erase_if(unknown, [&](std::size_t record) {
        return std::ranges::count(result.namesakes, record, &qv::Completion::Namesakes::record) > 0 ||
               std::ranges::count(free, record) > 0;
    });
    std::string told = TellFreeStations(records, free, format) + Differences(records, result.differences);
    if (!unknown.empty())
        told += qv::Format("Nie znaleziono na liście ani na mapie punktów: %i.\n%s\nSprawdź ich numery i kody.\n\n"_pl,
                           unknown.size(), Names(records, unknown));
    if (!result.namesakes.empty()) {
        told +=
            qv::Format("Numery, które na mapie mają tylko punkty o innych kodach: %i.\n"_pl, result.namesakes.size());
        // Each entry names one record together with the codes that its number has on the map, so
        // the user can pick the right one.
        for (const auto& [record, codes] : result.namesakes)
            told += Names(records, {record}) + " (" + codes + ")\n";
        told += "Jeżeli to ten punkt, podaj jego kod.\n\n"_pl;
    }
    if (!result.ambiguous.empty())
        told += qv::Format("Pod jednym numerem są różne miejsca: %i.\n%s\nOznacz punkty nawiązania stanowiska, podaj "
                           "kod punktu albo wpisz jego współrzędne.\n\n"_pl,
                           result.ambiguous.size(), Names(records, result.ambiguous));
    if (!result.confirmed.empty())
        told += qv::Format("Z różnych miejsc pod jednym numerem wzięto to, do którego pasują pomierzone odległości: "
                           "%i.\n%s\n\n"_pl,
                           result.confirmed.size(), Names(records, result.confirmed));
    if (!result.awaited.empty())
        told += qv::Format("Punkty, których mapa tu nie ma, ale zmierzono je z innych stanowisk (%i):\n%s\nIch miejsca "
                           "znajdzie przycisk 'Oblicz'.\n\n"_pl,
                           result.awaited.size(), Names(records, result.awaited));
    if (!result.elsewhere.empty())
        told += qv::Format("Wzięto z mapy, choć pod tym samym numerem pomierzono punkt w innym miejscu: %i.\n%s\n\n"_pl,
                           result.elsewhere.size(), Names(records, result.elsewhere));
    // The count of completed points only closes a message that has something else to tell. By
    // itself it leaves the text empty, which the caller takes as success.
    if (!told.empty())
        told += qv::Format("Uzupełniono współrzędne punktów: %i."_pl, result.completed);
    return told;
}

// What the user has to know of a computation; empty when all went well.
std::string Troubles(const qv::Observations& records, const qv::TacheometryResult& result, bool isReady,
                     const std::vector<std::size_t>& free, const qv::FieldBookFormat& format)
{
    constexpr std::size_t mostMessages = 15;
    std::string told = TellFreeStations(records, free, format);
    // First: the places that the messages miss often follow from these stations.
    std::vector<std::size_t> unoriented;
    // Free stations are taken out, since TellFreeStations has just named them with other advice.
    std::ranges::copy_if(result.withoutReference, std::back_inserter(unoriented),
                         [&](std::size_t station) { return std::ranges::count(free, station) == 0; });
    if (!unoriented.empty())
        told += qv::Format("Stanowiska bez punktu nawiązania: %i.\n%s\nZaznacz za nimi celowe do znanych punktów i "
                           "wybierz dla nich przyciskiem 'Zmień' obiekt 'Punkt nawiązania'.\n\n"_pl,
                           unoriented.size(), Names(records, unoriented));
    // Long results are cut: of 16 messages 15 are shown, followed by dots.
    for (const std::string& message : result.messages | std::views::take(mostMessages))
        told += message + '\n';
    if (result.messages.size() > mostMessages)
        told += "...\n";
    // Not said when there are free stations, because the text above already tells how to get their
    // places.
    if (result.isPlaceMissing && free.empty())
        told += "Przycisk 'Uzup. współ.' znajduje współrzędne na liście lub na mapie.\n"_pl;
    // Compute selects these same records in the list, which is what the text refers to.
    if (!result.withoutLength.empty())
        told += qv::Format("Punkty bez rodzaju odległości albo bez kąta lub przewyższenia, którego wymaga odległość "
                           "niezredukowana: %i.\n%s\nSą zaznaczone na liście: przycisk 'Zmień' poprawia wszystkie "
                           "naraz.\n"_pl,
                           result.withoutLength.size(), Names(records, result.withoutLength));
    if (result.stationsOverLimit > 0)
        told += qv::Format(qv::CoreText(1215), result.stationsOverLimit);
    // The last resort: when nothing was computed and no other reason was found, the user still
    // learns why storing stays disabled.
    if (told.empty() && !isReady)
        told = "Na liście nie ma stanowiska z punktem nawiązania.\nZaznacz za stanowiskiem celowe do znanych punktów i "
               "wybierz dla nich przyciskiem 'Zmień' obiekt 'Punkt nawiązania'."_pl;
    return told;
}

} // namespace

void qv::RegisterFieldBook(Workplace& place)
{
    // The handler keeps a reference to place, so place has to outlive the registered command. The
    // status bar tells the result only after the dialog was accepted.
    const auto run = [&place] {
        CGReadRegisterFile dialog(place.Document(), &place.Frame());
        if (dialog.exec() == QDialog::Accepted)
            place.Frame().statusBar()->showMessage(dialog.WhatWasStored());
    };
    place.Commands().SetHandler(Command::FieldBook, {.run = run, .needs = CommandNeed::CoordinateSystem});
}

// format_ begins with the first known format, the one the combo box shows at first, so both agree
// before anything is chosen. The list of formats must not be empty.
CGReadRegisterFile::CGReadRegisterFile(CTesseraDoc& document, QWidget* parent)
    : CGDialog(WindowNumber::ReadRegisterFile, "fieldBook", u"Wczytywanie danych z pomiaru tachimetrycznego"_s, parent),
      document_(document), methods_(document), format_(&qv::FieldBookFormats().front())
{
    LayOut();
    list_->SetDecimals(document.GetSettings().coordinateDecimals);
    list_->ShowRecords({});
    UpdateButtons();
    resize(1270, 600);
}

void CGReadRegisterFile::LayOut()
{
    qv::Form form(this);
    const QList<qv::Form> halves = form.Columns(2);
    qv::Form left = halves[0];
    qv::Form right = halves[1];
    formats_ = Make<QComboBox>("format");
    // Each entry carries the format's number, and FormatChosen finds the format by it, not by its
    // position or text.
    for (const qv::FieldBookFormat& format : qv::FieldBookFormats())
        formats_->addItem(ToQt(format.Name()), format.number);
    formats_->setMaxVisibleItems(formats_->count());
    left.Row(u"&Format pliku danych:"_s, formats_);
    AddFile(left);
    limit_ = Make<QLineEdit>("limit");
    limit_->setPlaceholderText(u"bez ograniczenia"_s);
    right.Row(u"Ma&ksymalny błąd średni nawiązania stanowiska [g]:"_s, limit_);
    const std::string& job = document_.Database().GetJob().jobIdentifier;
    jobNumber_ = Make<QLineEdit>("jobNumber", ToQt(job));
    // Locked only when the office is PortalOffice and the job already has an identifier. With an
    // empty identifier, or in any other office, it can be typed.
    jobNumber_->setEnabled(document_.Register().GetOffice() != qv::PortalOffice || job.empty());
    right.Row(u"&Id zgłoszenia:"_s, jobNumber_);

    list_ = Make<ObservationList>("observations", records_);
    list_->setMinimumHeight(260);
    qv::HintWhileEmpty(*list_, u"Wybierz format i plik z pomiaru albo dodaj obserwacje ręcznie."_s, 1);
    form.Row(list_);
    const auto button = [this](const char* name, const QString& text) {
        auto* made = Make<QPushButton>(name, text);
        // Qt makes the buttons of a dialog auto-default, so Enter could press one of these without
        // the user meaning it.
        made->setAutoDefault(false);
        return made;
    };
    add_ = button("add", u"&Dodaj"_s);
    change_ = button("change", u"Z&mień"_s);
    delete_ = button("delete", u"&Usuń"_s);
    compute_ = button("compute", u"&Oblicz"_s);
    complete_ = button("complete", u"Uzup. w&spół."_s);
    complete_->setToolTip(u"Współrzędne stanowisk i punktów nawiązania z mapy lub z listy"_s);
    // Storing is the OK of this dialog. UpdateButtons keeps it disabled until the list is
    // computed.
    store_ = MakeOk(u"&Zapisz"_s);
    cancel_ = MakeCancel();
    form.Buttons({add_, change_, delete_, compute_, complete_, store_, cancel_});

    // activated comes only from a choice made by the user, not from changes made by the program.
    connect(formats_, &QComboBox::activated, this, &CGReadRegisterFile::FormatChosen);
    connect(limit_, &QLineEdit::textChanged, this, &CGReadRegisterFile::LimitTyped);
    connect(list_, &CQvListCtrlEx::selectedRowsChanged, this, &CGReadRegisterFile::UpdateButtons);
    // Activating a cell does the same as the button for changes.
    connect(list_, &CQvListCtrlEx::cellActivated, this, &CGReadRegisterFile::ChangeRecords);
    connect(add_, &QPushButton::clicked, this, &CGReadRegisterFile::AddRecord);
    connect(change_, &QPushButton::clicked, this, &CGReadRegisterFile::ChangeRecords);
    connect(delete_, &QPushButton::clicked, this, &CGReadRegisterFile::DeleteRecords);
    connect(compute_, &QPushButton::clicked, this, &CGReadRegisterFile::Compute);
    connect(complete_, &QPushButton::clicked, this, &CGReadRegisterFile::CompleteCoordinates);
}

void CGReadRegisterFile::AddFile(qv::Form& form)
{
    file_ = Make<QLineEdit>("file");
    auto* choose = Make<QPushButton>("chooseFile", u"&Wybierz"_s);
    choose->setAutoDefault(false);
    form.Row(u"N&azwa pliku:"_s, file_, choose);
    // Later, since it may ask: the field is also left while windows change places, and none may open then.
    connect(file_, &QLineEdit::editingFinished, this, &CGReadRegisterFile::FileTyped, Qt::QueuedConnection);
    connect(choose, &QPushButton::clicked, this, &CGReadRegisterFile::ChooseFile);
}

// --- The file

void CGReadRegisterFile::FormatChosen()
{
    // The list that was read before stays. The new format counts for the next file, and also for
    // the advice in the messages of Compute and CompleteCoordinates.
    format_ = qv::FindFieldBookFormat(formats_->currentData().toInt());
}

void CGReadRegisterFile::ChooseFile()
{
    // The first time the folder of jobs is proposed, later the file that was read last.
    const std::filesystem::path proposed =
        fileName_.isEmpty() ? document_.GetSettings().jobsFolder : qv::PathFromQt(fileName_);
    const auto chosen = QvOpenFile({.title = u"Plik z pomiaru tachimetrycznego"_s,
                                    .types = FileTypes(*format_),
                                    .proposed = proposed,
                                    .parent = this});
    if (chosen)
        LoadFile(qv::PathToQt(*chosen));
}

void CGReadRegisterFile::FileTyped()
{
    // Nothing is read if a reading is under way, if the name is the one already taken, or if the
    // user is just going to Cancel: then neither a question nor an error should come up.
    if (isReading_ || file_->text() == fileName_ || cancel_->hasFocus())
        return;
    // LoadFile may open a question or a message, and during that the field can report the end of
    // typing again. The flag stops this inner call and is restored on every way out.
    const QScopedValueRollback once(isReading_, true); // a click that ended the typing comes here, too
    LoadFile(file_->text());
}

void CGReadRegisterFile::LoadFile(const QString& name)
{
    // An empty name asks nothing, as it does not touch the list.
    const bool mayRead = !name.isEmpty() && MayDropList();
    // An emptied field makes the dialog forget the file while the list stays. If the user keeps
    // the list instead, fileName_ keeps the old name and the next line puts it back in the field,
    // so FileTyped sees no difference and does not ask again.
    if (mayRead || name.isEmpty())
        fileName_ = name;
    file_->setText(fileName_);
    if (!mayRead)
        return;
    qv::Result<qv::FieldBook> book = qv::Beside(
        [&] { return qv::LoadFieldBook(*format_, qv::PathFromQt(fileName_), document_.Database().GetJob().ucs); });
    if (book.IsError())
        DisplayError(book.error, {.parent = this});
    // Most errors end here and leave the old list as it was. After ErrorOtherFormat the reading
    // goes on, and what came in book.value replaces the list.
    if (book.IsError() && book.error.GetCode() != qv::ErrorOtherFormat)
        return qv::LeadTo(file_);
    // After an error the user has already had a message, so the skipped lines are not told as
    // well.
    if (!book.IsError())
        TellSkippedLines(book.value);
    // Only formats that write one observation in pieces have their records merged.
    records_ = format_->isInPieces ? qv::MergeRecords(std::move(book.value.records)) : std::move(book.value.records);
    // The new list holds no typed changes that could be lost, and consent to the instrument's
    // places was given for the old list only.
    isListTyped_ = keepsInstrumentPlaces_ = false;
    // Follows the change of records_, since the list is shown anew. A list that IsPlainList
    // accepts can be stored at once, without Compute.
    ListChanged({}, IsPlainList());
}

void CGReadRegisterFile::TellSkippedLines(const qv::FieldBook& book)
{
    // A file without any observation is told too, even if no line was skipped; otherwise the list
    // would just turn empty without a word.
    if (book.linesSkipped > 0 || book.records.empty())
        QvMessageBox(qv::Format("Wczytano obserwacji: %i.\nPominięto wierszy, których nie można odczytać w formacie "
                                "'%s': %i."_pl,
                                book.records.size(), format_->Name(), book.linesSkipped),
                     {.icon = QvIcon::Warning, .parent = this});
}

bool CGReadRegisterFile::MayDropList()
{
    // Asks only when changes were typed into the list; a list as it was read can be dropped
    // without a question.
    return !isListTyped_ || QvAskYesNo(u"Zmiany wprowadzone na liście zostaną utracone.\nKontynuować?"_s, QvButton::No);
}

void CGReadRegisterFile::reject()
{
    // Escape and closing the window come here as well as Cancel, so none of them loses typed
    // changes without asking. After a "no" the window stays open.
    if (MayDropList())
        CGDialog::reject();
}

void CGReadRegisterFile::keyPressEvent(QKeyEvent* event)
{
    // Enter behind the file name reads the file. It must not store at once what was read.
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    // Only the dialog's own answer to Enter is left out. The line edit has handled the key before,
    // so its editingFinished still leads to FileTyped.
    if (!isEnter || !(file_->hasFocus() || limit_->hasFocus()))
        CGDialog::keyPressEvent(event);
}

// --- Computation

std::optional<double> CGReadRegisterFile::Limit() const
{
    // There is no value both for an empty field and for text that is no number; Compute has to
    // tell the two apart by the text.
    return qv::TypedReal(*limit_);
}

// The earlier result was made with another limit, so storing is blocked until the next
// computation. ListChanged is not used here, because it would move the focus to the list in the
// middle of typing.
void CGReadRegisterFile::LimitTyped()
{
    list_->SetErrorLimit(Limit());
    isComputed_ = false;
    UpdateButtons();
}

void CGReadRegisterFile::Compute()
{
    // An empty field means no limit and passes; text that is no number is refused before anything
    // is computed.
    if (!limit_->text().trimmed().isEmpty() && !Limit())
        return qv::Refuse(limit_, u"Maksymalny błąd nie jest liczbą."_s);
    if (IsCoordinateList() && !HasStations(records_)) {
        ListChanged(list_->GetSelected(), true); // points that need no computation
        return;
    }
    // Asked before the computation, which needs the answer, and before the wait cursor appears.
    const auto unoriented = MayKeepInstrumentPlaces() ? qv::InstrumentPlaces::Keep : qv::InstrumentPlaces::Forget;
    // The function around the call ends the wait cursor before any message is shown.
    const qv::TacheometryResult result = [&] {
        const CQvWaitCursor wait;
        return qv::ComputeTacheometry(records_, document_.Database().GetJob().ucs, Limit(), unoriented);
    }();
    // Also ready without a computed station, provided that each measured point already has
    // coordinates.
    const bool isReady = result.isComputed || HaveAllCoordinates(records_);
    // Ready for "Zmień".
    const std::vector<int> selected = result.withoutLength.empty()
                                          ? list_->GetSelected()
                                          : std::vector<int>(result.withoutLength.begin(), result.withoutLength.end());
    // Shows the new values behind the message, with storing still disabled. The second call, after
    // the message, sets the real state.
    ListChanged(selected, false);
    const std::string told =
        Differences(records_, qv::FindMapDifferences(document_.Database(), records_)) +
        Troubles(records_, result, isReady, qv::FindFreeStations(document_.Database(), records_), *format_);
    if (!told.empty())
        QvMessageBox(told, {.icon = QvIcon::Warning, .parent = this});
    // Needed also when there was no message, as it alone can enable storing here.
    ListChanged(selected, isReady);
}

// A "yes" is remembered until another file is loaded, so later computations do not ask again. A
// "no" is not remembered and the question returns with the next one. With no such points and no
// earlier consent the answer is false, and nothing is asked.
bool CGReadRegisterFile::MayKeepInstrumentPlaces()
{
    const std::size_t points = qv::CountPlacedByInstrument(records_);
    if (!keepsInstrumentPlaces_ && points > 0)
        keepsInstrumentPlaces_ = QvAskYesNo(
            u"Stanowiska bez punktu nawiązania. Punkty, które mają tylko współrzędne obliczone przez instrument: %1.\n"
            "Są dobre, gdy w terenie podano mu stanowisko i zorientowano go na znany punkt.\nZostawić je?"_s.arg(
                points),
            QvButton::No);
    return keepsInstrumentPlaces_;
}

void CGReadRegisterFile::CompleteCoordinates()
{
    const qv::Completion result = qv::CompleteCoordinates(document_.Database(), records_);
    // Earlier results no longer count once coordinates were filled in or points are still missing
    // or awaited. If there was nothing to do, a finished computation stays valid and can still be
    // stored.
    if (result.completed > 0 || !result.awaited.empty() || !result.missing.empty())
        ListChanged(list_->GetSelected(), false);
    // Decides only the icon: points that are merely awaited, or confirmed by distances, give
    // information and not a warning.
    const bool isSound = result.missing.empty() && result.elsewhere.empty() && result.differences.empty();
    // There are three endings: troubles are told, a list that needed nothing is confirmed, and a
    // completion without troubles shows no message because the list already has the new
    // coordinates.
    if (const std::string told =
            Troubles(records_, result, qv::FindFreeStations(document_.Database(), records_), *format_);
        !told.empty())
        QvMessageBox(told, {.icon = isSound ? QvIcon::Information : QvIcon::Warning, .parent = this});
    else if (result.completed == 0)
        QvMessageBox(u"Wszystkie stanowiska i punkty nawiązania mają współrzędne."_s,
                     {.icon = QvIcon::Information, .parent = this});
}

// --- The list

std::vector<int> CGReadRegisterFile::SelectedRecords() const
{
    std::vector<int> selected = list_->GetSelected();
    // The list can have a row behind the last record selected. With 5 records the rows 0 to 4 are
    // records, and row 5 would point past the end of records_.
    std::erase(selected, static_cast<int>(records_.size()));
    return selected;
}

// The flag is set first, because UpdateButtons reads it at the end. Whoever changes records_ says
// here whether the result may be stored.
void CGReadRegisterFile::ListChanged(const std::vector<int>& selected, bool isComputed)
{
    isComputed_ = isComputed;
    list_->ShowRecords(selected);
    list_->setFocus();
    UpdateButtons();
}

void CGReadRegisterFile::UpdateButtons()
{
    // Counts records only, so the row behind the last one does not enable changing or deleting.
    const std::size_t selected = SelectedRecords().size();
    // Adding needs a single place in the list, so it is disabled while several rows are selected.
    add_->setEnabled(!list_->IsMultiSelection());
    change_->setEnabled(selected > 0);
    delete_->setEnabled(selected > 0);
    compute_->setEnabled(!records_.empty());
    complete_->setEnabled(!records_.empty());
    store_->setEnabled(isComputed_);
    // While storing is disabled the tooltip says what to do first; once it is enabled the tooltip
    // is cleared.
    store_->setToolTip(isComputed_ ? QString() : u"Najpierw oblicz punkty, także po każdej zmianie listy."_s);
}
