/*
 * Restores a lantern's charge from its item state; a state of another type leaves the charge
 * unchanged.
 */
#include "Lantern.h"

#include "LanternState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( Lantern )

void ALantern::LoadFromItemState_Implementation( const FKRDynamicStruct& itemState )
{
	if( const FLanternState* const State = itemState.GetValueAs<FLanternState>() )
	{
		mCharge = State->Charge;
	}
}
