/*
 * Sets the draw colours of three navigation areas and, for one of them, a cost of 1.01.
 */
#include "AI/KRNavArea.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRNavArea )

UKRNavArea_Factory::UKRNavArea_Factory() { DrawColor = FColor( 40, 35, 33, 255 ); }

UKRNavArea_HardNature::UKRNavArea_HardNature()
{
	DefaultCost = 1.01f;
	DrawColor = FColor( 166, 166, 166, 255 );
}

UKRNavArea_Water::UKRNavArea_Water() { DrawColor = FColor( 30, 30, 255, 255 ); }
