#pragma once

#include "Resources/KRItemDescriptor.h"

/** Returns whether items of this form travel in pipes. */
inline bool IsFluidForm( EResourceForm form ) { return form == EResourceForm::RF_LIQUID || form == EResourceForm::RF_GAS; }

/** Returns whether the item is a liquid or a gas. */
inline bool IsFluidItem( TSubclassOf<UKRItemDescriptor> itemClass ) { return IsFluidForm( UKRItemDescriptor::GetForm( itemClass ) ); }
