/*
 * Turns holding a button into repeated OnManufacturePressed events, one for each mHoldTime
 * reached.
 */
#include "UI/KRManufacturingButton.h"

#include "Components/Button.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRManufacturingButton )

void UKRManufacturingButton::SetButton( UButton* inButton )
{
	check( inButton );
	mButton = inButton;
	mButton->OnPressed.AddUniqueDynamic( this, &UKRManufacturingButton::OnPressedButton );
	mButton->OnReleased.AddUniqueDynamic( this, &UKRManufacturingButton::OnReleasedButton );
}

void UKRManufacturingButton::NativeTick( const FGeometry& geometry, float deltaTime )
{
	// With mHoldTime 0.5 and ticks of 0.2, the time runs 0.2, 0.4, 0.6 and fires; the surplus 0.1
	// is dropped.
	mHeldTime = mIsHeld ? mHeldTime + deltaTime : 0.f;
	if( mIsHeld && mHeldTime >= mHoldTime )
	{
		mHeldTime = 0.f;
		OnManufacturePressed.Broadcast( mHoldTime );
	}
}
