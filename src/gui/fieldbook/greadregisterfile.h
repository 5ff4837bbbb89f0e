// The field book of a total station: read from the recorder's file, completed, computed, and stored as points of the
// map.
#pragma once

#include "core/fieldbook/fieldbook.h"
#include "core/fieldbook/storing.h"
#include "core/fieldbook/tacheometry.h"
#include "gui/fieldbook/gdataregister.h"
#include "gui/shell/services/methodreport.h"

#include <optional>

class ObservationList;
class QPushButton;

namespace qv {
class Workplace;
void RegisterFieldBook(Workplace& place);
} // namespace qv

class CGReadRegisterFile : public CGDialog
{
    Q_OBJECT

public:
    explicit CGReadRegisterFile(CTesseraDoc& document, QWidget* parent = nullptr);

    // A sentence for the status bar.
    QString WhatWasStored() const;

public slots:
    void reject() override;

protected:
    // "Zapisz".
    CQvError Apply() override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void LayOut();
    void AddFile(qv::Form& form);

    void FormatChosen();
    void ChooseFile();
    void FileTyped();
    // The name stays the old one when the user wants to keep the list.
    void LoadFile(const QString& name);
    void TellSkippedLines(const qv::FieldBook& book);
    // False: the user wants to keep what was typed into the list.
    bool MayDropList();

    void LimitTyped();
    std::optional<double> Limit() const;

    void Compute();
    bool MayKeepInstrumentPlaces();
    void CompleteCoordinates();
    void AddRecord();
    void ChangeRecords();
    void ChangeOne(std::size_t record);
    void ChangeSeveral(const std::vector<int>& records);
    void DeleteRecords();
    // The observations that are selected, without the empty row.
    std::vector<int> SelectedRecords() const;
    bool IsCoordinateList() const;
    bool IsPlainList() const;

    void ListChanged(const std::vector<int>& selected, bool isComputed);
    void UpdateButtons();

    void Report(const std::vector<std::size_t>& stored);

    CTesseraDoc& document_;
    CGMethodCommon methods_;
    qv::Observations records_;
    const qv::FieldBookFormat* format_;
    QString fileName_;
    bool isListTyped_ = false; // the user has typed something that no file holds
    bool isComputed_ = false;
    bool isReading_ = false;             // the typed file; that may ask something
    bool keepsInstrumentPlaces_ = false; // of stations without a reference point; the user has said so of this file

    QComboBox* formats_ = nullptr;
    QLineEdit* limit_ = nullptr;
    QLineEdit* jobNumber_ = nullptr;
    QLineEdit* file_ = nullptr;
    ObservationList* list_ = nullptr;
    QPushButton* add_ = nullptr;
    QPushButton* change_ = nullptr;
    QPushButton* delete_ = nullptr;
    QPushButton* compute_ = nullptr;
    QPushButton* complete_ = nullptr;
    QPushButton* store_ = nullptr;
    QPushButton* cancel_ = nullptr;
};
