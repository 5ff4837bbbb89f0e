/*
 * Asks for files and folders through QFileDialog and turns the answer into a path, for typed
 * questions together with an index into the caller's list of types. Begin prepares the open and
 * the save dialog alike; saving adds FollowType, which rewrites the name when the type changes,
 * and AddOptions, which puts check boxes below the list. Once a save dialog is accepted, FinalName
 * settles the extension, and only then comes the question about replacing, so it concerns the very
 * name that is returned. The filters stand in the order of the types, and every step from filter
 * to type relies on that.
 */
#include "qvcontrols/dialogs/filedialog.h"

#include "qvcommon/files/paths.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/kit/cursors.h"
#include "qvcontrols/kit/program.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFileDialog>
#include <QFileInfo>
#include <QHBoxLayout>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QTreeView>

#include <algorithm>
#include <memory>

using namespace Qt::StringLiterals;

namespace {

// Keeps the order of the types, so the place of a filter is the index of its type. The extension
// "wsd *.eks" gives "(*.wsd *.eks)", as the stored text already carries the inner " *.".
QStringList Filters(const std::vector<QvFileType>& types)
{
    QStringList filters;
    for (const QvFileType& type : types)
        filters.append(type.extension.isEmpty() ? type.text + u" (*)"_s
                                                : u"%1 (*.%2)"_s.arg(type.text, type.extension));
    return filters;
}

// Only what follows the last slash counts, so a point in the name of a folder starts no extension.
// A point in first place does not either: ".txt" gives an empty string, as "plan." does, while
// "plan.txt" gives "txt".
QString Extension(const QString& name)
{
    const QString file = name.mid(name.lastIndexOf(u'/') + 1);
    const qsizetype point = file.lastIndexOf(u'.');
    return point > 0 ? file.mid(point + 1) : QString();
}

// "wsd *.eks" splits into "wsd" and "eks", each compared whole and without regard to case. The
// test for an empty extension is needed because the empty text of a type for all files splits into
// one empty string, which would match each name without an extension.
bool HasType(const QString& name, const QvFileType& type)
{
    const QString extension = Extension(name);
    return !extension.isEmpty() && type.extension.split(u" *."_s).contains(extension, Qt::CaseInsensitive);
}

// What a typed name without an extension stands for.
QString UsualExtension(const QvFileType& type)
{
    return type.extension.section(u' ', 0, 0);
}

// The accept mode must be set before this call: when saving, the proposed name picks the filter,
// and one that fits no type gets the first.
void Begin(QFileDialog& dialog, const QvFileQuestion& question)
{
    dialog.setObjectName("chooseFile"_L1);
    // The desktop's own dialog has no such list; in that of Qt sizes and dates would be cut off.
    if (auto* files = dialog.findChild<QTreeView*>(u"treeView"_s)) {
        files->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
        dialog.resize(dialog.fontMetrics().averageCharWidth() * 110, dialog.fontMetrics().height() * 28);
    }
    if (!question.types.empty()) {
        dialog.setNameFilters(Filters(question.types));
        if (dialog.acceptMode() == QFileDialog::AcceptSave)
            dialog.selectNameFilter(
                dialog.nameFilters()[qv::TypeOfName(qv::PathToQt(question.proposed), question.types)]);
    }
    if (question.proposed.empty())
        return;
    const QFileInfo proposed(qv::PathToQt(question.proposed));
    // An existing folder only says where to begin. Anything else is split into folder and name,
    // and a name alone leaves the dialog's folder as it is.
    if (proposed.isDir())
        return dialog.setDirectory(proposed.filePath());
    if (question.proposed.has_parent_path())
        dialog.setDirectory(proposed.path());
    dialog.selectFile(proposed.fileName());
}

// A filter that is not found gives -1, raised to 0 here. The result can therefore be 0 with an
// empty list of types too, and is an index only where there are types.
int ChosenType(const QFileDialog& dialog)
{
    return int(std::max<qsizetype>(0, dialog.nameFilters().indexOf(dialog.selectedNameFilter())));
}

// The desktop's own dialog has no place for them.
void AddOptions(QFileDialog& dialog, const QvFileQuestion& question)
{
    auto* layout = qobject_cast<QGridLayout*>(dialog.layout());
    if (question.options.empty() || !layout)
        return;
    auto* row = new QHBoxLayout;
    for (const QvFileOption& option : question.options) {
        auto* box = new QCheckBox(option.text, &dialog);
        box->setChecked(*option.value);
        row->addWidget(box);
        // Written when the dialog is accepted, not at each tick. The pointer is also read above to
        // set the box, so it must not be null and must outlive the dialog.
        QObject::connect(&dialog, &QFileDialog::accepted, box,
                         [box, value = option.value] { *value = box->isChecked(); });
        // An option that is not offered for the chosen type is greyed but keeps its tick, which is
        // still written on acceptance.
        const auto update = [box, &option, &dialog] {
            box->setEnabled(!option.isOffered || option.isOffered(ChosenType(dialog)));
        };
        QObject::connect(&dialog, &QFileDialog::filterSelected, box, update);
        update();
    }
    row->addStretch();
    // Taken once, before the title is added: the title makes the grid grow, and a second count
    // would put the boxes one row lower.
    const int below = layout->rowCount();
    layout->addWidget(new QLabel(question.optionsTitle, &dialog), below, 0);
    layout->addLayout(row, below, 1);
}

// The name follows the chosen type. Qt would replace whatever stands behind the last point: the sheets "6.179.21" and
// "6.179.22" would become one file.
void FollowType(QFileDialog& dialog, const std::vector<QvFileType>& types)
{
    auto* edit = dialog.findChild<QLineEdit*>(u"fileNameEdit"_s);
    auto* kinds = dialog.findChild<QComboBox*>(u"fileTypeCombo"_s);
    if (!edit || !kinds) // the desktop's own dialog
        return;
    // Shared by the connections below, which outlive this function. It holds the name as it was
    // before Qt changed the ending.
    const auto name = std::make_shared<QString>(edit->text());
    const auto keep = [name, edit] { *name = edit->text(); };
    QObject::connect(edit, &QLineEdit::textEdited, edit, keep);
    QObject::connect(kinds, &QComboBox::currentIndexChanged, edit, keep); // comes before Qt's change
    // A click in the list fills the line without textEdited, which tells of typing alone. Folders
    // are passed over, so that opening one does not replace the name.
    QObject::connect(&dialog, &QFileDialog::currentChanged, edit, [name](const QString& file) {
        if (QFileInfo(file).isFile())
            *name = QFileInfo(file).fileName();
    });
    // By now Qt may have changed the line, so the remembered name is converted instead. setText
    // sends no textEdited, hence the result is stored by hand first. The types are held by
    // reference and must live as long as the dialog.
    QObject::connect(&dialog, &QFileDialog::filterSelected, edit, [=, &dialog, &types] {
        *name = qv::NameOfType(*name, types, ChosenType(dialog));
        edit->setText(*name);
    });
}

bool MayReplace(const QString& file)
{
    return !QFileInfo::exists(file) ||
           QvAskYesNo(u"Plik „%1” już istnieje. Zastąpić go?"_s.arg(QFileInfo(file).fileName()), QvButton::No);
}

} // namespace

// The first match wins where types share an extension. 0 also means that nothing matched, so a
// caller that must know tests the result with HasType.
int qv::TypeOfName(const QString& name, const std::vector<QvFileType>& types)
{
    const auto type =
        std::ranges::find_if(types, [&](const QvFileType& candidate) { return HasType(name, candidate); });
    return type == types.end() ? 0 : int(type - types.begin());
}

// The list must not be empty and the type must be a valid index, for both are used unchecked.
QString qv::NameOfType(const QString& name, const std::vector<QvFileType>& types, int type)
{
    const QvFileType& wanted = types[std::size_t(type)];
    // TypeOfName gives 0 for no match too, so HasType confirms it. With the types "dxf" and "wsd
    // *.eks", switching "plan.dxf" to the second cuts three letters and gives "plan.wsd";
    // "plan.eks" fits already and stays, and so does "ul.Polna 5", whose ending belongs to no
    // type.
    const bool hasOther = HasType(name, types[std::size_t(TypeOfName(name, types))]) && !HasType(name, wanted);
    return hasOther && !wanted.extension.isEmpty() ? name.chopped(Extension(name).size()) + UsualExtension(wanted)
                                                   : name;
}

QString qv::FinalName(const QString& name, const std::vector<QvFileType>& types, int type)
{
    if (types.empty() || types[std::size_t(type)].extension.isEmpty())
        return name;
    const QString final = NameOfType(name, types, type);
    if (HasType(final, types[std::size_t(type)]))
        return final;
    // For "dxf", both "plan" and "plan." become "plan.dxf", and "6.179.21" becomes "6.179.21.dxf".
    return final + (final.endsWith(u'.') ? u""_s : u"."_s) + UsualExtension(types[std::size_t(type)]);
}

std::optional<std::filesystem::path> QvOpenFile(const QvFileQuestion& question)
{
    const std::optional<QvFileAnswer> answer = QvOpenTypedFile(question);
    return answer ? std::optional(answer->file) : std::nullopt;
}

std::optional<QvFileAnswer> QvOpenTypedFile(const QvFileQuestion& question)
{
    QFileDialog dialog(qv::ParentFor(question.parent), question.title);
    dialog.setFileMode(QFileDialog::ExistingFile);
    Begin(dialog, question);
    const auto completeNames = [&] {
        if (!question.types.empty())
            dialog.setDefaultSuffix(UsualExtension(question.types[std::size_t(ChosenType(dialog))]));
    };
    // Called once by hand, since filterSelected tells only of later changes.
    completeNames();
    QObject::connect(&dialog, &QFileDialog::filterSelected, &dialog, completeNames);
    const qv::NormalCursor normalCursor;
    if (dialog.exec() != QDialog::Accepted)
        return std::nullopt;
    return QvFileAnswer{qv::PathFromQt(dialog.selectedFiles().front()), ChosenType(dialog)};
}

std::optional<QvFileAnswer> QvSaveFile(const QvFileQuestion& question)
{
    const auto& types = question.types;
    QFileDialog dialog(qv::ParentFor(question.parent), question.title);
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setLabelText(QFileDialog::Accept, u"&Zapisz"_s);
    // The dialog would ask before the name has its extension.
    dialog.setOption(QFileDialog::DontConfirmOverwrite);
    // The check boxes need the grid of Qt's own dialog. This must precede the three calls below,
    // which look for its widgets.
    if (!question.options.empty())
        dialog.setOption(QFileDialog::DontUseNativeDialog);
    Begin(dialog, question);
    FollowType(dialog, types);
    AddOptions(dialog, question);
    const qv::NormalCursor normalCursor;
    // A refused replacement shows the same dialog again instead of ending the question.
    while (dialog.exec() == QDialog::Accepted) {
        const QString typed = dialog.selectedFiles().front();
        // The chosen type stays if the typed extension fits it, even where an earlier type shares
        // that extension. Otherwise the type of the extension takes over: "plan.xls" typed under
        // html is returned as xls. An unknown extension changes nothing, so "plan.abc" under html
        // becomes "plan.abc.html".
        int type = ChosenType(dialog);
        // The name follows each choice of a type, so another type's extension was typed afterwards.
        if (const int named = qv::TypeOfName(typed, types); !types.empty() && HasType(typed, types[std::size_t(named)]))
            type = HasType(typed, types[std::size_t(type)]) ? type : named;
        const QString file = qv::FinalName(typed, types, type);
        if (!question.asksToReplace || MayReplace(file))
            return QvFileAnswer{qv::PathFromQt(file), type};
    }
    return std::nullopt;
}

std::optional<std::filesystem::path> QvGetFolder(const QString& title, const std::filesystem::path& initial,
                                                 QWidget* parent)
{
    const qv::NormalCursor normalCursor;
    const QString folder = QFileDialog::getExistingDirectory(qv::ParentFor(parent), title, qv::PathToQt(initial));
    // Qt gives a null string when the user cancels.
    if (folder.isEmpty())
        return std::nullopt;
    return qv::PathFromQt(folder);
}

std::optional<QvReportFile> QvSelectReportFile(const std::filesystem::path& proposed, QWidget* parent)
{
    struct Row
    {
        QvFileType type;
        CQvReport::Style style;
    };
    // The filters are made from these rows in order, so the answered type is also the index of the
    // row with the style. The first row serves proposed names without a known extension.
    static const std::vector<Row> rows = {
        {{u"Pliki html"_s, u"html"_s}, CQvReport::Style::Html},
        {{u"Arkusz kalkulacyjny Excel 2003"_s, u"xls"_s}, CQvReport::Style::Xls},
        {{u"Arkusz kalkulacyjny Excel 2007"_s, u"xlsx"_s}, CQvReport::Style::Xlsx},
        {{u"Plik tekstowy"_s, u"txt"_s}, CQvReport::Style::Text},
        {{u"Arkusz kalkulacyjny"_s, u"csv"_s}, CQvReport::Style::Csv},
    };
    QvFileQuestion question{.title = u"Zapisz raport"_s, .proposed = proposed, .parent = parent};
    std::ranges::transform(rows, std::back_inserter(question.types), &Row::type);
    const std::optional<QvFileAnswer> answer = QvSaveFile(question);
    if (!answer)
        return std::nullopt;
    return QvReportFile{answer->file, rows[std::size_t(answer->type)].style};
}
