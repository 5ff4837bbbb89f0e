/*
 * Limits what can be typed as a coordinate and reads two fields as one point.
 */
#include "gui/sheets/placefields.h"

#include "qvcontrols/dialogs/binder.h"

#include <QLineEdit>
#include <QRegularExpressionValidator>

using namespace Qt::StringLiterals;

void qv::TakeNumber(QLineEdit* edit)
{
    // Every part is optional, so unfinished input such as "1e-" passes; ReadPlace decides whether
    // it is a number.
    static const QRegularExpression number(uR"(\s*[-+]?\d*[.,]?\d*([eE][-+]?\d*)?\s*)"_s);
    edit->setValidator(new QRegularExpressionValidator(number, edit));
}

CQvPoint2 qv::ReadPlace(const QLineEdit* x, const QLineEdit* y)
{
    const auto north = TypedReal(*x), east = TypedReal(*y);
    return north && east ? CQvPoint2{*north, *east} : CQvPoint2();
}
