/*
 * Shortens a list of names for a message and asks whether points with similar coordinates are to
 * be stored. The answer has three states: yes, no and, for Cancel, an empty optional, so a caller
 * has to test for a value before reading the bool.
 */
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
    // Exactly 20 names stand alone; with 21 the first 20 are followed by ", ...".
    return first.join(u", "_s) + (names.size() > most ? u", ..."_s : QString());
}

std::optional<bool> qv::AskToStoreSimilar(bool areThere, QWidget* parent)
{
    if (!areThere)
        return true;
    const QvButton answer = QvMessageBox(u"Występują punkty o podobnych współrzędnych.\nCzy zapisywać te punkty?"_s,
                                         {.icon = QvIcon::Question,
                                          .buttons = {QvButton::Yes, QvButton::No, QvButton::Cancel},
                                          .defaultButton = QvButton::Yes,
                                          .parent = parent});
    return answer == QvButton::Cancel ? std::nullopt : std::optional(answer == QvButton::Yes);
}
