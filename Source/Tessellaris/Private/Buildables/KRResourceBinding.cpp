/*
 * Implements the steps of a binding between a building and its resource. Bind stores the resource
 * without occupying it, so Occupy has to follow; Release undoes both.
 */
#include "Buildables/KRResourceBinding.h"

#include "Engine/World.h"
#include "KRLogCategories.h"
#include "Resources/KRResourceNode.h"

bool KRResourceBinding::Bind( TObjectPtr<AActor>& binding, const TScriptInterface<IKRExtractableResourceInterface>& resource )
{
	check( IsValid( resource.GetObject() ) && resource.GetInterface() && !resource->IsOccupied() );
	binding = Cast<AActor>( resource.GetObject() );
	return binding != nullptr;
}

void KRResourceBinding::Occupy( AActor* binding )
{
	if( IKRExtractableResourceInterface* const Resource = Resolve( binding ); Resource && Resource->CanBecomeOccupied() )
	{
		Resource->SetIsOccupied( true );
	}
}

bool KRResourceBinding::Release( TObjectPtr<AActor>& binding )
{
	IKRExtractableResourceInterface* const Resource = Resolve( binding );
	if( !Resource || !Resource->CanBecomeOccupied() )
	{
		return false;
	}
	// An unoccupied resource is only reported; the release goes on.
	UE_CLOG( !Resource->IsOccupied(), LogGame, Warning, TEXT( "Destroyed miner on resource node that wasn't occupied" ) );
	Resource->SetIsOccupied( false );
	// With the binding cleared, a second call returns false and cannot free a resource that
	// another building has taken since.
	binding = nullptr;
	return true;
}

bool KRResourceBinding::MustReleaseWhenDestroyed( const AActor& building )
{
	const UWorld* const World = building.GetWorld();
	return building.HasAuthority() && World && World->IsGameWorld();
}

bool KRResourceBinding::RestoreAfterLoad( TObjectPtr<AActor>& binding, TObjectPtr<AKRResourceNode>& legacyNode )
{
	if( !IsValid( binding ) && IsValid( legacyNode ) )
	{
		// The node moves to the new property, and clearing the old one leaves a single reference.
		binding = legacyNode.Get();
		legacyNode = nullptr;
	}
	return IsValid( binding );
}
