/*
 * Holds what connections have in common whatever they join: the blueprint designer they belong to,
 * and access to the authority and dormancy of their owner. The designer is looked up through the
 * outer actor on each call, not stored.
 */
#include "Buildables/KRConnectionComponent.h"

#include "Buildables/KRBuildable.h"
#include "Hologram/KRHologram.h"
#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConnectionComponent )

// Serves placed buildables and holograms alike. Any other outer gives null.
AKRBuildableBlueprintDesigner* UKRConnectionComponent::GetOuterBlueprintDesigner() const
{
	const AActor* const Outer = GetTypedOuter<AActor>();
	if( const AKRBuildable* const Buildable = Cast<AKRBuildable>( Outer ) )
	{
		return Buildable->GetBlueprintDesigner();
	}
	const AKRHologram* const Hologram = Cast<AKRHologram>( Outer );
	return Hologram ? Hologram->GetBlueprintDesigner() : nullptr;
}

void UKRConnectionComponent::GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects )
{
	ensureMsgf( false, TEXT( "Unexpected call: a connection component has no save dependencies." ) );
}

bool UKRConnectionComponent::CheckSameBlueprintDesigner( const UKRConnectionComponent& other ) const
{
	// Null on both sides counts as a match, so two connections outside any designer pass.
	if( GetOuterBlueprintDesigner() == other.GetOuterBlueprintDesigner() )
	{
		return true;
	}
	UE_LOG( LogGame, Error,
		TEXT(
			"Attempt to connect between missmatched blueprint designers. This may imply WORLD to DESIGNER mingling or these connections were in 2 different designers" ) );
	return false;
}

// Returns false for a component without an owner.
bool UKRConnectionComponent::OwnerHasAuthority() const { return GetOwner() && GetOwner()->HasAuthority(); }

void UKRConnectionComponent::FlushOwnerNetDormancy() const
{
	if( AActor* const Owner = GetOwner() )
	{
		Owner->FlushNetDormancy();
	}
}
