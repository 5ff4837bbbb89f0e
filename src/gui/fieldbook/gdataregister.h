// One observation of a field book, or what several of them share, to be typed and changed.
#pragma once

#include "core/fieldbook/observation.h"
#include "gui/shell/gdialog.h"
#include "gui/shell/tesseradoc.h"
#include "qvcommon/base/flags.h"

class QComboBox;
class QLineEdit;

namespace qv {
class CoordinateEdit;
}

enum class RegisterField : std::uint16_t
{
    Kind = 0x1,
    Code = 0x2,
    Number = 0x4,
    DistKind = 0x8,
    Dist = 0x10,
    Direction = 0x20,
    VertKind = 0x40,
    Vert = 0x80,
    X = 0x100,
    Y = 0x200,
    H = 0x400,
    HeightSource = 0x800,
    TargetHeight = 0x1000,
    InstrHeight = 0x2000,
    All = 0x3FFF
};
QV_FLAG_OPERATORS(RegisterField)
using REGISTERFIELDMASK_STC = qv::Flags<RegisterField>;

class CGDataRegister : public CGDialog
{
    Q_OBJECT

public:
    // Only the offered fields can be changed; the others stay as they are.
    CGDataRegister(CTesseraDoc& document, const REGISTERDATA_STC& record, REGISTERFIELDMASK_STC offered,
                   QWidget* parent = nullptr);

    const REGISTERDATA_STC& GetRecord() const { return record_; }

protected:
    CQvError Apply() override;

private:
    QLineEdit* MakeText(const char* name, std::string& value, RegisterField field, std::size_t length);
    QLineEdit* MakeNumber(const char* name, std::string& value, RegisterField field);
    qv::CoordinateEdit* MakeCoordinate(const char* name, std::string& value, RegisterField field);
    QLineEdit* AddNumber(QLineEdit* edit, std::string& value, RegisterField field);
    template <typename Kind>
    QComboBox* MakeChoice(const char* name, Kind& value, RegisterField field,
                          const std::vector<std::pair<QString, Kind>>& items);
    void LayOut();
    void BeginCoordinates();
    void CheckCode();
    void ChooseCode();

    CTesseraDoc& document_;
    REGISTERDATA_STC record_; // a copy: giving up changes nothing
    const REGISTERFIELDMASK_STC offered_;
    const REGISTERDATA_STC given_;
    QLineEdit* code_ = nullptr;
    qv::CoordinateEdit* x_ = nullptr;
    qv::CoordinateEdit* y_ = nullptr;
    std::string checkedCode_; // known, or told to be wrong already
};
