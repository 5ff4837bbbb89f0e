#include "gui/fieldbook/greadregisterfile.h"

#include "core/coretext.h"
#include "core/fieldbook/completion.h"
#include "core/fieldbook/fieldbookreport.h"
#include "core/fieldbook/merging.h"
#include "core/fieldbook/tacheometry.h"
#include "core/register/offices.h"
#include "gui/fieldbook/observationlist.h"
#include "gui/shell/workplace.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/filedialog.h"
#include "qvcontrols/kit/cursors.h"

#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>
#include <QStatusBar>

#include <algorithm>
#include <unordered_set>

using namespace Qt::StringLiterals;

namespace {

constexpr int DialogNumber = 145;

std::vector<QvFileType> FileTypes(const qv::FieldBookFormat& format)
{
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

// What all the records have in common; fields in which they differ are empty.
REGISTERDATA_STC SharedValues(const qv::Observations& records, const std::vector<int>& selected)
{
    REGISTERDATA_STC shared;
    const auto share = [&](auto field) {
        const auto& first = records[static_cast<std::size_t>(selected.front())].*field;
        if (std::ranges::all_of(selected, [&](int i) { return records[static_cast<std::size_t>(i)].*field == first; }))
            shared.*field = first;
    };
    share(&REGISTERDATA_STC::kind);
    share(&REGISTERDATA_STC::code);
    share(&REGISTERDATA_STC::distKind);
    share(&REGISTERDATA_STC::vertKind);
    share(&REGISTERDATA_STC::heightSource);
    share(&REGISTERDATA_STC::targetHeight);
    share(&REGISTERDATA_STC::instrHeight);
    return shared;
}

// Takes over what was chosen or typed.
void TakeGiven(REGISTERDATA_STC& record, const REGISTERDATA_STC& given)
{
    const auto take = [&](auto field) {
        if (given.*field != REGISTERDATA_STC().*field)
            record.*field = given.*field;
    };
    take(&REGISTERDATA_STC::kind);
    take(&REGISTERDATA_STC::code);
    take(&REGISTERDATA_STC::distKind);
    take(&REGISTERDATA_STC::vertKind);
    take(&REGISTERDATA_STC::heightSource);
    take(&REGISTERDATA_STC::targetHeight);
    take(&REGISTERDATA_STC::instrHeight);
}

CQvError Refused(const qv::Observations& records, const qv::StoredFieldBook& result)
{
    constexpr std::size_t named = 20;
    std::string points;
    for (std::size_t i = 0; i < std::min(named, result.refused.size()); ++i) {
        const REGISTERDATA_STC& record = records[result.refused[i].record];
        points += qv::Format("'%s' '%s': %s\n", record.code, record.number, result.refused[i].error.GetMessage());
    }
    if (result.refused.size() > named)
        points += "...\n";
    return CQvError(qv::Format("Zapisano punktów: %i.\nNie zapisano punktów: %i. Pozostały na liście."_pl,
                               result.stored.size(), result.refused.size()),
                    points)
        .SetErrFileAndLine();
}

} // namespace

void qv::RegisterFieldBook(Workplace& place)
{
    const auto run = [&place] {
        CGReadRegisterFile dialog(place.Document(), &place.Frame());
        if (dialog.exec() == QDialog::Accepted)
            place.Frame().statusBar()->showMessage(dialog.WhatWasStored());
    };
    place.Commands().SetHandler(Command::FieldBook, {.run = run, .needs = CommandNeed::CoordinateSystem});
}

CGReadRegisterFile::CGReadRegisterFile(CTesseraDoc& document, QWidget* parent)
    : CGDialog(DialogNumber, "fieldBook", u"Wczytywanie danych z pomiaru tachimetrycznego"_s, parent,
               Command::FieldBook),
      document_(document), methods_(document), format_(&qv::FieldBookFormats().front())
{
    LayOut();
    list_->SetDecimals(document.GetSettings().coordinateDecimals);
    ListChanged({}, false);
    resize(1270, 600);
}

void CGReadRegisterFile::LayOut()
{
    qv::Form form(this);
    const QList<qv::Form> halves = form.Columns(2);
    qv::Form left = halves[0];
    qv::Form right = halves[1];
    formats_ = Make<QComboBox>("format");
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
    jobNumber_->setEnabled(document_.Register().GetOffice() != qv::PortalOffice || job.empty());
    right.Row(u"&Id zgłoszenia:"_s, jobNumber_);

    list_ = Make<ObservationList>("observations", records_);
    list_->setMinimumHeight(260);
    form.Row(list_);
    const auto button = [this](const char* name, const QString& text) {
        auto* made = Make<QPushButton>(name, text);
        made->setAutoDefault(false);
        return made;
    };
    add_ = button("add", u"&Dodaj"_s);
    change_ = button("change", u"Z&mień"_s);
    delete_ = button("delete", u"&Usuń"_s);
    compute_ = button("compute", u"&Oblicz"_s);
    complete_ = button("complete", u"Uzup. w&spół."_s);
    complete_->setToolTip(u"Współrzędne stanowisk i punktów nawiązania z listy lub z mapy"_s);
    store_ = MakeOk(u"&Zapisz"_s);
    cancel_ = MakeCancel();
    form.Buttons({add_, change_, delete_, compute_, complete_, store_, cancel_});

    connect(formats_, &QComboBox::activated, this, &CGReadRegisterFile::FormatChosen);
    connect(limit_, &QLineEdit::textChanged, this, &CGReadRegisterFile::LimitTyped);
    connect(list_, &CQvListCtrlEx::selectedRowsChanged, this, &CGReadRegisterFile::UpdateButtons);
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
    connect(file_, &QLineEdit::editingFinished, this, &CGReadRegisterFile::FileTyped);
    connect(choose, &QPushButton::clicked, this, &CGReadRegisterFile::ChooseFile);
}

// --- The file

void CGReadRegisterFile::FormatChosen()
{
    format_ = qv::FindFieldBookFormat(formats_->currentData().toInt());
    // The file could not be read as the other format: perhaps as this one.
    if (!isFileRead_ && !fileName_.isEmpty())
        LoadFile();
}

void CGReadRegisterFile::ChooseFile()
{
    const std::filesystem::path proposed =
        fileName_.isEmpty() ? document_.GetSettings().jobsFolder : qv::PathFromQt(fileName_);
    const auto chosen = QvOpenFile({.title = u"Plik z pomiaru tachimetrycznego"_s,
                                    .types = FileTypes(*format_),
                                    .proposed = proposed,
                                    .parent = this});
    if (!chosen)
        return;
    fileName_ = qv::PathToQt(*chosen);
    file_->setText(fileName_);
    LoadFile();
}

void CGReadRegisterFile::FileTyped()
{
    if (file_->text() == fileName_ || cancel_->hasFocus())
        return;
    fileName_ = file_->text();
    if (!fileName_.isEmpty())
        LoadFile();
}

void CGReadRegisterFile::LoadFile()
{
    if (!MayDropList())
        return;
    isFileRead_ = false;
    qv::Result<qv::FieldBook> book = [&] {
        const CQvWaitCursor wait;
        return qv::LoadFieldBook(*format_, qv::PathFromQt(fileName_), document_.Database().GetJob().ucs);
    }();
    if (book.IsError()) {
        DisplayError(book.error, {.parent = this});
    } else if (book.value.records.empty()) {
        QvMessageBox(
            qv::Format("Nie wczytano żadnych danych.\nPlik ma %i wierszy, których nie można odczytać w formacie "
                       "'%s'."_pl,
                       book.value.linesSkipped, format_->Name()),
            {.icon = QvIcon::Warning, .parent = this});
    } else {
        isFileRead_ = true;
        isListTyped_ = false;
        TellSkippedLines(book.value);
        records_ =
            format_->isInPieces ? qv::MergeRecords(std::move(book.value.records)) : std::move(book.value.records);
        const bool isReady = format_->number == qv::CoordinateList || format_->number == qv::PlainCoordinateList;
        ListChanged({}, isReady);
        return;
    }
    file_->setFocus();
    file_->selectAll();
}

void CGReadRegisterFile::TellSkippedLines(const qv::FieldBook& book) const
{
    if (book.linesSkipped > 0)
        QvMessageBox(qv::Format("Wczytano %i obserwacji. Pominięto %i wierszy, których nie można odczytać w formacie "
                                "'%s'."_pl,
                                book.records.size(), book.linesSkipped, format_->Name()),
                     {.icon = QvIcon::Warning, .parent = const_cast<CGReadRegisterFile*>(this)});
}

bool CGReadRegisterFile::MayDropList()
{
    return !isListTyped_ || QvAskYesNo(u"Zmiany wprowadzone na liście zostaną utracone.\nKontynuować?"_s, QvButton::No);
}

void CGReadRegisterFile::reject()
{
    if (MayDropList())
        CGDialog::reject();
}

void CGReadRegisterFile::keyPressEvent(QKeyEvent* event)
{
    // Enter behind the file name reads the file. It must not store at once what was read.
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (!isEnter || !(file_->hasFocus() || limit_->hasFocus()))
        CGDialog::keyPressEvent(event);
}

// --- Computation

std::optional<double> CGReadRegisterFile::Limit() const
{
    return qv::NumberIn(FromQt(limit_->text().trimmed().replace(u',', u'.')));
}

void CGReadRegisterFile::LimitTyped()
{
    list_->SetErrorLimit(Limit());
    isComputed_ = false;
    UpdateButtons();
}

void CGReadRegisterFile::Compute()
{
    if (!limit_->text().trimmed().isEmpty() && !Limit()) {
        DisplayError(CQvError("Maksymalny błąd nie jest liczbą."_pl), {.parent = this});
        qv::LeadTo(limit_);
        return;
    }
    if (format_->isCoordinates && !HasStations(records_)) {
        ListChanged(SelectedRecords(), true); // points that need no computation
        return;
    }
    const qv::TacheometryResult result = [&] {
        const CQvWaitCursor wait;
        return qv::ComputeTacheometry(records_, document_.Database().GetJob().ucs, Limit());
    }();
    ListChanged(SelectedRecords(), result.isComputed);
    std::string told;
    for (const std::string& message : result.messages)
        told += message + '\n';
    if (result.stationsOverLimit > 0)
        told += qv::Format(qv::CoreText(1215), result.stationsOverLimit);
    if (told.empty() && !result.isComputed)
        told = "Na liście nie ma stanowiska z punktem nawiązania."_pl;
    if (!told.empty())
        QvMessageBox(told, {.icon = QvIcon::Warning, .parent = this});
}

void CGReadRegisterFile::CompleteCoordinates()
{
    const std::size_t completed = qv::CompleteCoordinates(document_.Database(), records_);
    if (completed > 0) {
        ListChanged(SelectedRecords(), false);
        return;
    }
    QvMessageBox(u"Nie znaleziono współrzędnych do uzupełnienia."_s, {.icon = QvIcon::Information, .parent = this});
}

// --- The list

std::vector<int> CGReadRegisterFile::SelectedRecords() const
{
    std::vector<int> selected = list_->GetSelected();
    std::erase(selected, static_cast<int>(records_.size()));
    return selected;
}

void CGReadRegisterFile::ListChanged(const std::vector<int>& selected, bool isComputed)
{
    isComputed_ = isComputed;
    list_->ShowRecords(selected);
    UpdateButtons();
}

void CGReadRegisterFile::UpdateButtons()
{
    const std::size_t selected = SelectedRecords().size();
    add_->setEnabled(!list_->IsMultiSelection());
    change_->setEnabled(selected > 0);
    delete_->setEnabled(selected > 0);
    compute_->setEnabled(!records_.empty());
    complete_->setEnabled(!records_.empty());
    store_->setEnabled(isComputed_);
}

void CGReadRegisterFile::AddRecord()
{
    const std::vector<int> selected = list_->GetSelected();
    const int place = records_.empty() || selected.empty() ? static_cast<int>(records_.size()) : selected.front();
    const REGISTERDATA_STC empty{.kind = RegisterKind::Measured, .heightSource = RegisterHeight::HAndUpper};
    CGDataRegister dialog(document_, empty, RegisterField::All, this);
    if (dialog.exec() != Accepted)
        return;
    records_.insert(records_.begin() + place, dialog.GetRecord());
    isListTyped_ = true;
    ListChanged({place + 1}, false);
}

void CGReadRegisterFile::ChangeRecords()
{
    const std::vector<int> selected = SelectedRecords();
    if (selected.size() == 1)
        ChangeOne(static_cast<std::size_t>(selected.front()));
    else if (!selected.empty())
        ChangeSeveral(selected);
}

void CGReadRegisterFile::ChangeOne(std::size_t i)
{
    REGISTERDATA_STC& record = records_[i];
    CGDataRegister dialog(document_, record, RegisterField::All, this);
    if (dialog.exec() != Accepted)
        return;
    REGISTERDATA_STC changed = dialog.GetRecord();
    const bool isPlaceTyped = changed.x != record.x || changed.y != record.y || changed.h != record.h;
    changed.computed = record.computed && !isPlaceTyped;
    isListTyped_ |= changed != record;
    record = std::move(changed);
    ListChanged({static_cast<int>(i)}, false);
}

void CGReadRegisterFile::ChangeSeveral(const std::vector<int>& selected)
{
    using enum RegisterField;
    REGISTERFIELDMASK_STC offered = Kind | Code | HeightSource;
    if (!format_->isCoordinates)
        offered |= DistKind | VertKind | TargetHeight | InstrHeight;
    CGDataRegister dialog(document_, SharedValues(records_, selected), offered, this);
    if (dialog.exec() != Accepted)
        return;
    const REGISTERDATA_STC& given = dialog.GetRecord();
    const auto changes = [&](int i) {
        const std::string& code = records_[static_cast<std::size_t>(i)].code;
        return !given.code.empty() && !code.empty() && code != given.code;
    };
    const auto changed = std::ranges::count_if(selected, changes);
    if (changed > 0 &&
        !QvAskYesNo(u"Wybrane punkty (%1) będą miały zmieniony kod obiektu.\nKontynuować?"_s.arg(changed)))
        return;
    for (const int i : selected)
        TakeGiven(records_[static_cast<std::size_t>(i)], given);
    isListTyped_ = true;
    ListChanged(selected, isComputed_ && format_->isCoordinates);
}

void CGReadRegisterFile::DeleteRecords()
{
    std::vector<int> selected = SelectedRecords();
    const std::unordered_set<int> deleted(selected.begin(), selected.end());
    qv::Observations kept;
    for (std::size_t i = 0; i < records_.size(); ++i)
        if (!deleted.contains(static_cast<int>(i)))
            kept.push_back(std::move(records_[i]));
    records_ = std::move(kept);
    isListTyped_ = !records_.empty();
    ListChanged({}, false);
}

// --- Storing

std::optional<bool> CGReadRegisterFile::AsksToStoreSimilar()
{
    if (!qv::AreThereSimilarPoints(document_.Database(), records_))
        return true;
    switch (QvMessageBox(
        u"Występują punkty o podobnych współrzędnych.\nCzy zapisywać te punkty?"_s,
        {.icon = QvIcon::Question, .buttons = {QvButton::Yes, QvButton::No, QvButton::Cancel}, .parent = this})) {
    case QvButton::Yes:
        return true;
    case QvButton::No:
        return false;
    default:
        return std::nullopt;
    }
}

CQvError CGReadRegisterFile::Apply()
{
    if (!isComputed_) {
        compute_->setFocus();
        return CQvError("Nie wykonano obliczeń."_pl).SetErrFileAndLine();
    }
    CGDatabase& database = document_.Database();
    if (CQvError error = qv::CheckMeasuredCodes(database, records_); error.IsError())
        return error.SetErrFileAndLine();
    const std::optional<bool> storesSimilar = AsksToStoreSimilar();
    if (!storesSimilar)
        return CQvError::Cancelled();

    const CQvWaitCursor wait;
    const qv::StoredFieldBook result = qv::StoreMeasuredPoints(
        database, records_, {.jobNumber = FromQt(jobNumber_->text().trimmed()), .skipSimilar = !*storesSimilar});
    Report(result.stored);
    DisplayError(methods_.Save(), {.parent = this});
    isListTyped_ = false;
    if (!result.shortened.empty())
        QvMessageBox(
            qv::Format("Punktów zapisanych bez numeru lub wysokości: %i.\nIch kod nie ma pola na tę wartość."_pl,
                       result.shortened.size()),
            {.icon = QvIcon::Warning, .parent = this});
    if (result.refused.empty())
        return {};
    ListChanged(SelectedRecords(), true);
    return Refused(records_, result);
}

QString CGReadRegisterFile::WhatWasStored() const
{
    const auto stored = std::ranges::count_if(records_, &REGISTERDATA_STC::stored);
    return u"Zapisano punktów: %1. Raport: %2"_s.arg(stored).arg(qv::PathToQt(methods_.GetReportPath()));
}

void CGReadRegisterFile::Report(const std::vector<std::size_t>& stored)
{
    CQvReport& report = methods_.StartReportEntry();
    qv::BeginFieldBookReport(report, format_->Name());
    auto next = stored.begin();
    for (std::size_t i = 0; i < records_.size(); ++i) {
        const bool isStoredNow = next != stored.end() && *next == i;
        const bool isStorable = records_[i].kind == RegisterKind::Measured && qv::HasCoordinates(records_[i]);
        if (isStoredNow || !isStorable)
            qv::AddReportRow(report, records_[i], document_.GetSettings().coordinateDecimals);
        next += isStoredNow;
    }
}
