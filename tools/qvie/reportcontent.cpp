#include "reportcontent.h"

#include <QImage>
#include <QTextBlock>
#include <QTextDocumentFragment>

#include <algorithm>

void FitPictures(QTextDocument& document, qreal width)
{
    QTextCursor cursor(&document);
    for (QTextBlock block = document.begin(); block.isValid(); block = block.next())
        for (auto part = block.begin(); !part.atEnd(); ++part) {
            QTextImageFormat picture = part.fragment().charFormat().toImageFormat();
            if (!picture.isValid())
                continue;
            const QVariant loaded = document.resource(QTextDocument::ImageResource, picture.name());
            const qreal wanted = std::min<qreal>(width, loaded.value<QImage>().width());
            if (wanted <= 0 || picture.width() == wanted)
                continue;
            picture.setWidth(wanted);
            cursor.setPosition(part.fragment().position());
            cursor.setPosition(part.fragment().position() + part.fragment().length(), QTextCursor::KeepAnchor);
            cursor.setCharFormat(picture);
        }
}

void CopyContent(const QTextDocument& from, QTextDocument& to)
{
    to.setMetaInformation(QTextDocument::DocumentTitle, from.metaInformation(QTextDocument::DocumentTitle));
    QTextCursor whole(&to);
    whole.beginEditBlock();
    whole.select(QTextCursor::Document);
    whole.insertFragment(QTextDocumentFragment(&from));
    whole.endEditBlock();
}
