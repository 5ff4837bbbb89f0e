#include "gui/transformation/tiepointdlg.h"

#include "core/register/coderegister.h"
#include "gui/shell/tesseradoc.h"
#include "qvcommon/text/codepage.h"

#include <QLineEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

CSecondCoordinateDlg::CSecondCoordinateDlg(qv::TiePoint& point, const CTesseraDoc& document, bool hasData,
                                           QWidget* parent)
    : CGDialog(WindowNumber::SecondCoordinate, "tiePoint", u"Punkty pierwotne i wtórne"_s, parent), document_(document),
      point_(point), edited_(point)
{
    qv::Form form(this);
    QList<qv::Form> parts = form.Columns(2);
    const auto add = [&](qv::Form& frame, const QString& label, const char* name, double& value, int places) {
        frame.Row(label, Fields().Real(Make<QLineEdit>(name), value, {.decimals = places, .empty = qv::NotSet}));
    };
    const int decimals = document.GetSettings().coordinateDecimals;
    const int heightDecimals = document.GetSettings().heightDecimals;
    qv::Form primary = parts[0].Group(u"Punkt pierwotny"_s);
    add(primary, u"&Xp:"_s, "xp", edited_.primary.x, decimals);
    add(primary, u"&Yp:"_s, "yp", edited_.primary.y, decimals);
    add(primary, u"&Hp:"_s, "hp", edited_.primary.z, heightDecimals);
    qv::Form secondary = parts[1].Group(u"Punkt wtórny"_s);
    add(secondary, u"X&w:"_s, "xw", edited_.secondary.x, decimals);
    add(secondary, u"Yw:"_s, "yw", edited_.secondary.y, decimals);
    add(secondary, u"Hw:"_s, "hw", edited_.secondary.z, heightDecimals);
    if (hasData)
        AddData(form);
    form.Buttons({MakeOk(), MakeCancel()});
}

void CSecondCoordinateDlg::AddData(qv::Form& form)
{
    qv::Form data = form.Group(u"Dane punktu"_s);
    const auto add = [&](const QString& label, const char* name, std::string& value, int longest) {
        auto* field = Make<QLineEdit>(name);
        field->setMaxLength(longest);
        data.Row(label, Fields().Text(field, value));
    };
    add(u"&Kod:"_s, "code", edited_.data.code, 31);
    add(u"&Nazwa:"_s, "pointName", edited_.data.name, 127);
    add(u"Nowy n&umer:"_s, "newNumber", edited_.data.newNumber, 10);
    add(u"&Dotychczasowy numer:"_s, "formerNumber", edited_.data.formerNumber, 31);
    add(u"Numer &obrębu:"_s, "precinct", edited_.data.precinct, 10);
    add(u"Numer &arkusza ew.:"_s, "sheet", edited_.data.sheet, 5);
    add(u"&Id zgłoszenia:"_s, "application", edited_.data.application, 20);
}

// Typed by name or number.
CQvError CSecondCoordinateDlg::ReadCode()
{
    std::string& typed = edited_.data.code;
    if (typed.empty())
        return {};
    const CODESTC* code = document_.Register().FindCode(typed);
    if (!code || (code->type != CodeType::Point && code->type != CodeType::Vertex)) {
        qv::LeadTo(findChild<QLineEdit*>(u"code"_s));
        return CQvError("Błędny kod obiektu punktowego."_pl);
    }
    typed = code->name;
    return {};
}

CQvError CSecondCoordinateDlg::Apply()
{
    if (edited_.primary.IsNull() || edited_.secondary.IsNull())
        return CQvError("Nie uzupełniono danych!"_pl);
    if (const CQvError error = ReadCode(); error.IsError())
        return error;
    if (edited_.primary != point_.primary || edited_.data != point_.data)
        edited_.data.object = {};
    point_ = edited_;
    return {};
}
