/*
 * Splits text into words at spaces, commas and parentheses, and matches typed words, in any order
 * and case, with the beginnings of described ones.
 */
#include "gui/register/descriptionwords.h"

#include "qvcommon/text/qttext.h"

#include <QRegularExpression>

#include <algorithm>

QStringList qv::DescriptionWords(const QString& text)
{
    static const QRegularExpression separators(QStringLiteral("[ ,()]"));
    return text.split(separators, Qt::SkipEmptyParts);
}

bool qv::Describes(const std::string& description, const QStringList& words)
{
    const QStringList described = DescriptionWords(ToQt(description));
    // Without words the answer is true, so FindNext stops before asking.
    return std::ranges::all_of(words, [&](const QString& word) {
        return std::ranges::any_of(described,
                                   [&](const QString& whole) { return whole.startsWith(word, Qt::CaseInsensitive); });
    });
}
