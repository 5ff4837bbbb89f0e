#include "gui/sheets/placefields.h"

#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"

#include <QLineEdit>
#include <QRegularExpressionValidator>

using namespace Qt::StringLiterals;

void qv::TakeNumber(QLineEdit* edit)
{
    static const QRegularExpression number(uR"(\s*[-+]?\d*[.,]?\d*([eE][-+]?\d*)?\s*)"_s);
    edit->setValidator(new QRegularExpressionValidator(number, edit));
}

CQvPoint2 qv::ReadPlace(const QLineEdit* x, const QLineEdit* y)
{
    const auto number = [](const QLineEdit* field) { return ParseReal(FromQt(field->text().replace(u',', u'.'))); };
    const auto north = number(x), east = number(y);
    return north && east ? CQvPoint2{*north, *east} : CQvPoint2();
}
