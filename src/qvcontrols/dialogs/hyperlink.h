// A text that opens a web page.
#pragma once

#include <QColor>
#include <QCursor>
#include <QLabel>

class CHyperLink : public QLabel
{
    Q_OBJECT

public:
    // An empty text shows the address.
    explicit CHyperLink(const QString& text = {}, const QString& address = {}, QWidget* parent = nullptr);

    void SetURL(const QString& address);
    QString GetURL() const { return address_; }
    void SetVisited(bool visited);
    bool GetVisited() const { return visited_; }

    // `hover` is that under the pointer; without one the colour of the selection.
    void SetColours(const QColor& link, const QColor& visited, const QColor& hover = {});
    QColor GetLinkColour() const { return linkColour_; }
    QColor GetVisitedColour() const { return visitedColour_; }
    QColor GetHoverColour() const;
    void SetLinkCursor(const QCursor& cursor = Qt::PointingHandCursor);
    QCursor GetLinkCursor() const { return linkCursor_; }
    void SetUnderline(bool underline);
    bool GetUnderline() const { return underline_; }
    // Whether it is only as large as its text.
    void SetAutoSize(bool autoSize);
    bool GetAutoSize() const { return sizePolicy().horizontalPolicy() == QSizePolicy::Maximum; }

protected:
    void enterEvent(QEnterEvent* event) override;
    void leaveEvent(QEvent* event) override;

private:
    void Show();
    void Open();

    QString text_;
    QString address_;
    QColor linkColour_{0, 0, 238};
    QColor visitedColour_{85, 26, 139};
    QColor hoverColour_;
    QCursor linkCursor_;
    bool underline_ = true;
    bool visited_ = false;
};
