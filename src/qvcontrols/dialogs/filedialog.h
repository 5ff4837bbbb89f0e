// Questions for files and folders. A file to save always gets an extension of the chosen type, and an existing one is
// replaced only after a question.
#pragma once

#include "qvcommon/report/qvreport.h"

#include <QString>

#include <filesystem>
#include <functional>
#include <optional>
#include <vector>

class QWidget;

struct QvFileType
{
    QString text;      // "Rysunek DXF"
    QString extension; // "dxf"; empty for all files; several as "wsd *.eks", the usual one first
};

// A tick below the list of files.
struct QvFileOption
{
    QString text;
    bool* value;
    std::function<bool(int type)> isOffered = {}; // for the chosen type; none: for all
};

struct QvFileQuestion
{
    QString title = {};
    std::vector<QvFileType> types = {};
    // A file, a name alone, or a folder to begin in.
    std::filesystem::path proposed = {};
    QWidget* parent = nullptr;
    // For saving.
    bool asksToReplace = true;
    QString optionsTitle = {};
    std::vector<QvFileOption> options = {};
};

struct QvFileAnswer
{
    std::filesystem::path file;
    int type = 0; // the place in the list of types
};

std::optional<std::filesystem::path> QvOpenFile(const QvFileQuestion& question);
// Where the types tell how to read the file, whatever its name.
std::optional<QvFileAnswer> QvOpenTypedFile(const QvFileQuestion& question);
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
// What becomes of a typed name when the user switches to a type: the ending of another type makes room for its own.
QString NameOfType(const QString& name, const std::vector<QvFileType>& types, int type);
// The name that is written. What follows the last point is part of the name ("ul.Polna 5"), unless a type of the list
// ends so.
QString FinalName(const QString& name, const std::vector<QvFileType>& types, int type);

} // namespace qv
