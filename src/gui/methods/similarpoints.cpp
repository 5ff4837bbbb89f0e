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

std::optional<bool> qv::AskToStoreSimilar(const std::vector<std::string>& similar, QWidget* parent)
{
    if (similar.empty())
        return true;
    const QString question = u"Występują punkty o podobnych współrzędnych.\nCzy zapisywać te punkty?\n\n"
                             "Punkty, w których miejscu mapa ma już punkt (%1):\n"_s.arg(similar.size());
    switch (QvMessageBox(question + FirstNames(similar), {.icon = QvIcon::Question,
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
