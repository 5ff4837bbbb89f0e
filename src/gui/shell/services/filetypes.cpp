/*
 * Turns the table of file formats into entries for a file dialog, one for each format offered for
 * the given use, and can fold several entries into one.
 */
#include "gui/shell/services/filetypes.h"

#include "qvcommon/text/qttext.h"

#include <QStringList>

using namespace Qt::StringLiterals;

std::vector<QvFileType> qv::FileTypesFor(FileUse use)
{
    std::vector<QvFileType> types;
    for (const FileFormat& format : FileFormats()) {
        if (!format.offeredFor.Has(use))
            continue;
        QStringList extensions;
        for (const std::string_view extension : format.extensions)
            extensions += ToQt(extension);
        // The separator stands between extensions and not before the first, so "a" and "b" become
        // "a *.b".
        types.push_back({ToQt(format.name), extensions.join(u" *."_s)});
    }
    return types;
}

QvFileType qv::AllOf(const QString& text, const std::vector<QvFileType>& types)
{
    QStringList extensions;
    for (const QvFileType& type : types)
        extensions += type.extension;
    // The parts are already joined in this form, so "a *.b" and "c" give one flat list, "a *.b
    // *.c".
    return {text, extensions.join(u" *."_s)};
}
