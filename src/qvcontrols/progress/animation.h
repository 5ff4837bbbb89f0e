// Small moving pictures for work whose length nobody can foresee.
#pragma once

#include <QElapsedTimer>
#include <QTimer>
#include <QWidget>

namespace qv {

enum class Motion
{
    None,
    WaitForServer = 1,
    Exchange = 2,
    Download = 3,
    Search = 4
};

class Animation : public QWidget
{
    Q_OBJECT

public:
    explicit Animation(QWidget* parent = nullptr);

    void Play(Motion motion);
    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    Motion motion_ = Motion::None;
    QTimer timer_;
    QElapsedTimer clock_;
};

} // namespace qv
