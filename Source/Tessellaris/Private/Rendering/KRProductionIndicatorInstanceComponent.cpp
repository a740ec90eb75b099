/*
 * Shows a production status on an indicator light through four floats: a flashing pattern, then
 * red, green and blue. A status change picks a reaction and stores its floats in the instance
 * handle. From there they go to the instance manager if the light is instanced, or else into the
 * component's own primitive data.
 */
#include "Rendering/KRProductionIndicatorInstanceComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRProductionIndicatorInstanceComponent )

UKRProductionIndicatorInstanceComponent::UKRProductionIndicatorInstanceComponent()
{
	mBlockColoring = true;
	// Has to match the number of floats that SetVisuals writes into the handle.
	mNumCustomDataFloats = 4;
	CachedMaxDrawDistance = 150000.f;
}

void UKRProductionIndicatorInstanceComponent::OnProductionStatusChanged( EProductionStatus newStatus )
{
	// A repeated status costs no render update.
	if( newStatus != mCachedStatus )
	{
		mCachedStatus = newStatus;
		SetVisuals( newStatus );
	}
}

void UKRProductionIndicatorInstanceComponent::SetVisuals( EProductionStatus status )
{
	const FKRIndicatorReaction Reaction = GetReaction( status );

	// The handle keeps the floats without an instance too, so that a light which is instanced later starts with the right status.
	mInstanceHandle.CustomData = { float( Reaction.FlashingPattern ), Reaction.mColor.R, Reaction.mColor.G, Reaction.mColor.B };
	if( IsInstanced() )
	{
		mInstanceManager->UpdateColorForInstanceFromDataArray( mInstanceHandle );
		return;
	}
	for( int32 Index = 0; Index < mInstanceHandle.CustomData.Num(); ++Index )
	{
		SetCustomPrimitiveDataFloat( Index, mInstanceHandle.CustomData[ Index ] );
	}
}

FKRIndicatorReaction UKRProductionIndicatorInstanceComponent::GetReaction( EProductionStatus status ) const
{
	switch( status )
	{
	case EProductionStatus::IS_PRODUCING: return mStateActiveData;
	case EProductionStatus::IS_PRODUCING_WITH_CRYSTAL: return mStateActiveWithCrystalData;
	case EProductionStatus::IS_STANDBY: return mStateStandbyData;
	// Both share one reaction, while a value without a case gets a default-constructed one.
	case EProductionStatus::IS_ERROR:
	case EProductionStatus::IS_NONE: return mStateErrorData;
	default: return {};
	}
}
