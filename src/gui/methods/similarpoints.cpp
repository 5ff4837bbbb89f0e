#include "gui/methods/similarpoints.h"

#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/messagebox.h"

#include <QStringList>

#include <algorithm>
#include <functional>
#include <span>

using namespace Qt::StringLiterals;

namespace {

std::optional<bool> Ask(const QString& question, QWidget* parent)
{
    const QvButton answer = QvMessageBox(question, {.icon = QvIcon::Question,
                                                    .buttons = {QvButton::Yes, QvButton::No, QvButton::Cancel},
                                                    .defaultButton = QvButton::No,
                                                    .parent = parent});
    return answer == QvButton::Cancel ? std::nullopt : std::optional(answer == QvButton::Yes);
}

std::string FirstLines(const std::vector<std::string>& lines)
{
    constexpr std::size_t most = 10;
    std::string first;
    for (const std::string& line : std::span(lines).first(std::min(most, lines.size())))
        first += "\n" + line;
    return first + (lines.size() > most ? "\n..." : "");
}

} // namespace

QString qv::FirstNames(const std::vector<std::string>& names)
{
    constexpr std::size_t most = 20;
    QStringList first;
    for (std::size_t i = 0; i < std::min(most, names.size()); ++i)
        first.append(ToQt(names[i]));
    return first.join(u", "_s) + (names.size() > most ? u", ..."_s : QString());
}

std::optional<bool> qv::AskToMovePoints(const CGDatabase& database, std::vector<MisplacedPoint> misplaced,
                                        QWidget* parent)
{
    if (misplaced.empty())
        return false;
    // What lies far off may be another point of this number.
    std::ranges::stable_sort(misplaced, std::greater(), &MisplacedPoint::distance);
    std::vector<std::string> places;
    for (const auto& [name, point, distance] : misplaced)
        places.push_back(Format("%s: %.2lf m dalej"_pl, name, distance));
    std::string question =
        Format("Punkty, które mapa ma pod tym samym kodem i numerem w innym miejscu: %i."_pl, places.size()) +
        FirstLines(places);
    if (const std::vector<std::string> torn = FindMovedInPart(database, misplaced); !torn.empty())
        question += Format("\n\nObiekty, które przesuną się tylko w części, bo podany wierzchołek zostanie: %i."_pl,
                           torn.size()) +
                    FirstLines(torn);
    return Ask(ToQt(question) + u"\n\nPrzesunąć te punkty na nowe miejsca, razem z obiektami, które na nich stoją?"_s,
               parent);
}

std::optional<bool> qv::AskToRenewAccuracy(const std::vector<std::string>& points, QWidget* parent)
{
    if (points.empty())
        return false;
    return Ask(u"Punkty, które mapa ma w tym samym miejscu, ale z innym błędem położenia: %1.\n%2\n\n"
               "Zapisać im nowy błąd położenia?"_s.arg(points.size())
                   .arg(FirstNames(points)),
               parent);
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
    name(u"Punkty ośrodka, które mapa ma w innym miejscu, i które tam pozostaną (%1):"_s, similar.ofCentre);
    return Ask(question, parent);
}
