/*
 * Loads the picture of a command by its name, and on a dark window recolours the SVG source before
 * it is rendered.
 */
#include "qvcontrols/kit/icons.h"

#include <QBuffer>
#include <QFile>
#include <QGuiApplication>
#include <QImageReader>
#include <QPalette>

using namespace Qt::StringLiterals;

QIcon qv::CommandIcon(const QString& name)
{
    const QString path = u":/icons/%1.svg"_s.arg(name);
    if (QGuiApplication::palette().color(QPalette::Window).lightness() >= 128)
        return QIcon(path);
    // The grey of the outlines would look switched off on a dark window.
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    // Plain replacement of bytes: a colour spelled differently in the picture, in capitals say,
    // stays as it is.
    QByteArray picture = file.readAll().replace("#6b7f93", "#c3d0dd").replace("#1d7fd1", "#57aef2");
    QIcon icon;
    for (const int size : {16, 24, 32, 48, 64}) {
        QBuffer buffer(&picture);
        QImageReader reader(&buffer, "svg");
        reader.setScaledSize({size, size});
        icon.addPixmap(QPixmap::fromImage(reader.read()));
    }
    return icon;
}
