/*
 * Sums up an update file, asks the user whether to take it, and imports it after securing the
 * work. The summary decides how the question looks: its numbers, its icon and its default button.
 * The two ways in differ when no summary can be made: ImportIntoJob then imports without asking,
 * while ImportChanges still asks. A No comes back as a cancelled error.
 */
#include "gui/centre/updatequestion.h"

#include "core/exchange/sorta/updatesummary.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/kit/busy.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// Once the update has begun it is too late to note down what he did.
QString DescribeDeletedWork(const std::vector<std::string>& names)
{
    // Of seven names five are listed and dots stand for the rest, while the number in the first
    // line is the full seven.
    constexpr std::size_t mostShown = 5;
    QString text = u"Ośrodek usunął obiekty, które zmieniono w tej robocie (%1). Znikną z niej:\n"_s.arg(names.size());
    for (std::size_t i = 0; i < std::min(names.size(), mostShown); ++i)
        text += ToQt(names[i]) + u'\n';
    return text + (names.size() > mostShown ? u"...\n\n"_s : u"\n"_s);
}

bool IsWanted(const CGDatabase& database, const std::optional<qv::UpdateSummary>& update, const QString& occasion)
{
    QString question = occasion;
    QvBoxOptions options{.buttons = {QvButton::Yes, QvButton::No}, .defaultButton = QvButton::Yes};
    QString date;
    if (update) {
        const std::size_t present = database.CountObjects(OBJSEL::All);
        question += u"Obiekty nowe: %1, zmienione: %2, usuwane: %3 (w robocie jest %4).\n\n"_s.arg(update->added)
                        .arg(update->changed)
                        .arg(update->deleted)
                        .arg(present);
        if (!update->deletedWork.empty()) {
            question += DescribeDeletedWork(update->deletedWork);
            options.icon = QvIcon::Warning;
        }
        // Whole-number half: of 5 objects, 3 deleted give the warning, since 5 / 2 is 2; of 4
        // objects, 2 do not. No becomes the default here, so a hasty Enter does not empty the job.
        if (update->deleted > present / 2) {
            question += u"Aktualizacja usunie większość obiektów roboty!\n"_s;
            options.icon = QvIcon::Warning;
            options.defaultButton = QvButton::No;
        }
        if (!update->date.empty())
            date = u" wg stanu na "_s + ToQt(update->date);
    }
    question += u"Czy rozpocząć import różnicowy%1?"_s.arg(date);
    return QvMessageBox(question, options) == QvButton::Yes;
}

CQvError ImportUpdate(qv::Workplace& place, const std::filesystem::path& file)
{
    place.Document().SecureWork(); // choosing between versions may take long
    CQvError error = place.Document().Import(file);
    // Told here, because a cancelled error alone does not say what became of the map.
    if (error.IsCancelled())
        QvMessageBox(u"Aktualizacja została przerwana. Mapa jest taka jak przed nią."_s, {.icon = QvIcon::Information});
    return error;
}

// A large file is read for that.
std::optional<qv::UpdateSummary> Summarize(qv::Workplace& place, const std::filesystem::path& file)
{
    std::optional<qv::UpdateSummary> update;
    // The lambda writes to a local variable, so this relies on RunBeside returning after it has
    // ended.
    qv::RunBeside([&] { update = qv::SummarizeUpdate(place.Database(), file); });
    return update;
}

} // namespace

CQvError qv::ImportIntoJob(Workplace& place, const std::filesystem::path& file)
{
    const auto update = Summarize(place, file);
    if (!update)
        return place.Document().Import(file);
    return IsWanted(place.Database(), update, {}) ? ImportUpdate(place, file) : CQvError::Cancelled();
}

CQvError qv::ImportChanges(Workplace& place, const std::filesystem::path& file, const QString& occasion)
{
    const auto update = Summarize(place, file);
    // Without a summary the question holds just the occasion and its last sentence.
    return IsWanted(place.Database(), update, occasion) ? ImportUpdate(place, file) : CQvError::Cancelled();
}
