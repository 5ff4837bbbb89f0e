// A text that opens a web page.
#pragma once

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

private:
    void Show();
    void Open();

    QString text_;
    QString address_;
    bool visited_ = false;
};
