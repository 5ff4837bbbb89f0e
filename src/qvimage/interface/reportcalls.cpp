/*
 * Lets callers with plain C strings stamp and convert pictures, turning errors into a flag or
 * writing them through a pointer. Drawing needs a Qt application, so IMGStartup comes first; each
 * token it gives shares one application and must go to IMGShutdown once.
 */
#include "qvimage/interface/reportcalls.h"

#include "qvcommon/files/errorlog.h"
#include "qvimage/codecs/imagefiles.h"
#include "qvimage/codecs/stamping.h"
#include "qvimage/imagetext.h"

#include <QGuiApplication>

namespace {

// Qt keeps referring to the count and the list, so they stand before `started` and outlive it. The
// list points into the object itself, which therefore must not be copied or moved.
struct Application
{
    char arguments[3][10] = {"QvImage", "-platform", "offscreen"};
    char* list[4] = {arguments[0], arguments[1], arguments[2], nullptr};
    int count = 3;
    QGuiApplication started{count, list};
};
using Token = std::shared_ptr<Application>;

// Null when the program has one of its own.
Token StartApplication()
{
    // Weak, so that the application ends with its last token; a later start makes a new one.
    static std::weak_ptr<Application> last;
    Token token = last.lock();
    if (!token && !QCoreApplication::instance())
        last = token = std::make_shared<Application>();
    return token;
}

} // namespace

CQvError IMGStartup(std::uintptr_t& token)
{
    Token started = StartApplication();
    // Fails when the program has an application of its own without windows.
    if (!qobject_cast<QGuiApplication*>(QCoreApplication::instance()))
        return qv::ImageError(qv::imagetext::CannotStart);
    // Even when the program's own application serves and the pointer inside is null, the token is
    // an allocated object to be given back.
    token = reinterpret_cast<std::uintptr_t>(new Token(std::move(started)));
    return {};
}

void IMGStartup(CQvError* error, std::uintptr_t* token)
{
    *error = IMGStartup(*token);
}

void IMGShutdown(std::uintptr_t token)
{
    delete reinterpret_cast<Token*>(token);
}

bool IMGIsImageServed(const char* path)
{
    return IMGIsImageServed(std::filesystem::path(path));
}

bool IMGConvImgFile2PNG(const char* source, const char* target)
{
    return !IMGConvImgFile2PNG(std::filesystem::path(source), std::filesystem::path(target)).IsError();
}

bool IMGStampImgFileWithShowError(const char* source, const char* target, const CQvImgStamp* stamp)
{
    const CQvError error = IMGStampImgFile(source, target ? target : "", *stamp);
    if (error.IsError())
        qv::ShowError(error);
    return !error.IsError();
}
