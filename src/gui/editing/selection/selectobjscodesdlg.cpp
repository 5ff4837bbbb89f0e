#include "gui/editing/selection/selectobjscodesdlg.h"

#include "qvcommon/text/qttext.h"

#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

bool Contains(const std::vector<int>& codes, int number)
{
    return std::ranges::find(codes, number) != codes.end();
}

} // namespace

CSelectObjsCodesDlg::CSelectObjsCodesDlg(const CGCodeRegister& codes, std::vector<int> allowed, std::vector<int> chosen,
                                         ChooseCode choose, QWidget* parent)
    : CGDialog(WindowNumber::SelectObjsCodes, "selectObjsCodes", u"Kody"_s, parent), codes_(codes),
      allowed_(std::move(allowed)), chosen_(std::move(chosen)), choose_(std::move(choose)),
      list_(Make<QListWidget>("codes"))
{
    auto* name = Fields().Text(Make<QLineEdit>("name"), typedName_, {.maxLength = 31});
    auto* add = Make<QPushButton>("add", u"&Dodaj..."_s);
    auto* remove = Make<QPushButton>("remove", u"&Usuń"_s);
    connect(add, &QPushButton::clicked, this, &CSelectObjsCodesDlg::AddCode);
    connect(remove, &QPushButton::clicked, this, &CSelectObjsCodesDlg::RemoveCode);

    qv::Form form(this);
    form.Row(u"&Wybrane kody:"_s, list_);
    form.Row(u"&Kod:"_s, name, add, remove);
    QPushButton* ok = MakeOk();
    form.Buttons({ok, MakeCancel()});
    // Enter takes the typed code, and ends the window when there is none.
    connect(name, &QLineEdit::textChanged, this,
            [=](const QString& typed) { (typed.isEmpty() ? ok : add)->setDefault(true); });
    FillList();
}

void CSelectObjsCodesDlg::AddCode()
{
    if (Fields().Store())
        TakeTyped();
}

CQvError CSelectObjsCodesDlg::Apply()
{
    return typedName_.empty() || TakeTyped() ? CQvError() : CQvError::Cancelled();
}

// False when the user gave up.
bool CSelectObjsCodesDlg::TakeTyped()
{
    const CODESTC* code = codes_.GetCodeByName(typedName_);
    typedName_.clear();
    Fields().Load();

    if (!code || !Contains(allowed_, code->number))
        code = choose_(allowed_, this);
    if (code && !Contains(chosen_, code->number)) {
        chosen_.push_back(code->number);
        FillList();
    }
    return code;
}

void CSelectObjsCodesDlg::RemoveCode()
{
    const int row = list_->currentRow();
    if (row < 0)
        return;
    chosen_.erase(chosen_.begin() + row);
    FillList();
}

void CSelectObjsCodesDlg::FillList()
{
    const int row = list_->currentRow();
    list_->clear();
    for (const int number : chosen_) {
        // The selection may remember a code that the register has lost; the user can still remove it.
        const CODESTC* code = codes_.GetCodeByNumber(number);
        list_->addItem(code ? ToQt(code->name) : QString::number(number));
    }
    list_->setCurrentRow(std::max(0, std::min(row, list_->count() - 1)));
}
