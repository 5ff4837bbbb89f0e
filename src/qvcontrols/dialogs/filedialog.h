// Questions for files and folders. A file to save always gets an extension of the chosen type, and an existing one is
// replaced only after a question.
#pragma once

#include "qvcommon/report/qvreport.h"

#include <QString>

#include <filesystem>
#include <optional>
#include <vector>

class QWidget;

struct QvFileType
{
    QString text;      // "Rysunek DXF"
    QString extension; // "dxf"; empty for all files; a type for opening may list several: "pqf *.pqv"
};

struct QvFileQuestion
{
    QString title = {};
    std::vector<QvFileType> types = {};
    // A file, a name alone, or a folder to begin in.
    std::filesystem::path proposed = {};
    QWidget* parent = nullptr;
};

struct QvFileAnswer
{
    std::filesystem::path file;
    int type = 0; // the place in the list of types
};

std::optional<std::filesystem::path> QvOpenFile(const QvFileQuestion& question);
std::optional<QvFileAnswer> QvSaveFile(const QvFileQuestion& question);
std::optional<std::filesystem::path> QvGetFolder(const QString& title, const std::filesystem::path& initial = {},
                                                 QWidget* parent = nullptr);

struct QvReportFile
{
    std::filesystem::path file;
    CQvReport::Style style;
};

std::optional<QvReportFile> QvSelectReportFile(const std::filesystem::path& proposed, QWidget* parent = nullptr);

namespace qv {

// The type whose extension the name has, else the first one.
int TypeOfName(const QString& name, const std::vector<QvFileType>& types);
// What becomes of a typed name when the user switches to the type; a name without an extension stays.
QString NameOfType(const QString& name, const QvFileType& type);
// The name that is written. An extension that belongs to no type of the list is what the user wanted.
QString FinalName(const QString& name, const std::vector<QvFileType>& types, int type);

} // namespace qv
