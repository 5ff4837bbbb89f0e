#include "gui/methods/similarpoints.h"

#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/messagebox.h"

#include <QStringList>

#include <algorithm>

using namespace Qt::StringLiterals;

QString qv::FirstNames(const std::vector<std::string>& names)
{
    constexpr std::size_t most = 20;
    QStringList first;
    for (std::size_t i = 0; i < std::min(most, names.size()); ++i)
        first.append(ToQt(names[i]));
    return first.join(u", "_s) + (names.size() > most ? u", ..."_s : QString());
}

std::optional<bool> qv::AskToStoreSimilar(const TwinPoints& similar, QWidget* parent)
{
    if (similar.IsEmpty())
        return true;
    QString question = similar.atPlace.empty() ? u"Mapa ma już punkty o tych samych numerach."_s
                                               : u"Występują punkty o podobnych współrzędnych."_s;
    question += u"\nCzy zapisywać te punkty?"_s;
    const auto name = [&question](const QString& which, const std::vector<std::string>& points) {
        if (!points.empty())
            question += u"\n\n"_s + which.arg(points.size()) + u"\n"_s + FirstNames(points);
    };
    name(u"Punkty, w których miejscu mapa ma już punkt (%1):"_s, similar.atPlace);
    name(u"Punkty, których kod i numer ma w tym obrębie inny punkt, w innym miejscu (%1):"_s, similar.byNumber);
    switch (QvMessageBox(question, {.icon = QvIcon::Question,
                                    .buttons = {QvButton::Yes, QvButton::No, QvButton::Cancel},
                                    .defaultButton = QvButton::No,
                                    .parent = parent})) {
    case QvButton::Yes:
        return true;
    case QvButton::No:
        return false;
    default:
        return std::nullopt;
    }
}
