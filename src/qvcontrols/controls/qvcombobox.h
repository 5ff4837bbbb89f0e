// Lists that drop down: one that is as wide as its longest item, and one in which any number of items is ticked.
#pragma once

#include <QComboBox>
#include <QElapsedTimer>
#include <QString>

class CQvComboBox : public QComboBox
{
    Q_OBJECT

public:
    using QComboBox::QComboBox;
    void showPopup() override;
    bool eventFilter(QObject* receiver, QEvent* event) override;

protected:
    void keyPressEvent(QKeyEvent* event) override;
    // A derived class may fill or refresh the items here, just before they are seen.
    virtual void OnDropdown() {}

private:
    // None: -1.
    int FindTyped(const QString& letter);

    QString typed_; // one key after another
    QElapsedTimer sinceTyped_;
};

// A click or Space ticks an item and leaves the list open; a right click or Ctrl+A ticks all items, or none when all
// are ticked. The closed box shows the ticked items, each up to its first " - ".
class CQvCheckComboBox : public CQvComboBox
{
    Q_OBJECT

public:
    explicit CQvCheckComboBox(QWidget* parent = nullptr);

    bool GetCheck(int index) const;
    void SetCheck(int index, bool checked);
    void SelectAll(bool checked);
    QString GetText() const;

    bool eventFilter(QObject* receiver, QEvent* event) override;

signals:
    // Only what the user does is told.
    void checksChanged();

protected:
    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    bool HandleKey(const QKeyEvent& key);
    void Toggle(int index);
    void ToggleAll();
};
