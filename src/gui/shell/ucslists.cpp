/*
 * Fills combo boxes with the coordinate systems of a centre and with map scales. Both scale lists
 * come from one helper, whose last argument names a scale to list even when the system does not
 * allow it.
 */
#include "gui/shell/ucslists.h"

#include "core/register/offices.h"
#include "qvcommon/base/qvscale.h"
#include "qvcommon/text/qttext.h"

#include <QComboBox>

using namespace Qt::StringLiterals;

void qv::FillUcsCombo(QComboBox& combo, int officeIndex)
{
    combo.clear();
    for (const auto& system : GetAllowedUcsNames(officeIndex)) {
        combo.addItem(ToQt(system.name));
        combo.setItemData(combo.count() - 1, ToQt(system.description), Qt::ToolTipRole);
    }
    // Qt chooses the first entry added to an empty combo; this takes the choice back.
    combo.setCurrentIndex(-1);
}

static void FillScales(QComboBox& combo, const CQvUcs& ucs, int scaleBit, int alwaysListed)
{
    combo.clear();
    for (const auto scale : CQvBaseScale::All)
        // Code registers know symbols up to this scale.
        if (scale <= CQvBaseScale::Scale10000 &&
            (ucs.GetAllowedScales().Has(scale) || static_cast<int>(scale) == alwaysListed))
            combo.addItem(u"1:"_s + ToQt(CQvScale::GetScaleDenomStr(scale)), static_cast<int>(scale));
    // findData gives -1 for a scale that is not listed, and then nothing is chosen.
    combo.setCurrentIndex(combo.findData(scaleBit));
}

void qv::FillScaleCombo(QComboBox& combo, const CQvUcs& ucs, int scaleBit)
{
    FillScales(combo, ucs, scaleBit, 0);
}

void qv::FillMapScaleCombo(QComboBox& combo, const CQvUcs& ucs, int scaleBit)
{
    FillScales(combo, ucs, scaleBit, scaleBit);
}
