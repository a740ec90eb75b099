/*
 * Creates the scene components of a building's decorator while players need them and destroys them
 * after the last one has let go. Acquire and release act for the first local player. A client does
 * the work on its own copy and then asks the server to do the same for that controller. The list
 * of controllers serves as the reference count for the one shared set of components.
 */
#include "Buildables/KRBuildable.h"

#include "Buildables/KRDecorationTemplate.h"
#include "Buildables/KRSignificantNetworkRCO.h"
#include "Components/SceneComponent.h"
#include "Engine/Engine.h"
#include "Engine/World.h"
#include "Player/KRPlayerController.h"

/** Returns the first local player's controller if the building has a decorator, else null. */
static AKRPlayerController* GetDecoratorViewer( const AKRBuildable& buildable )
{
	return IsValid( buildable.mDecoratorClass.Get() ) ? Cast<AKRPlayerController>( GEngine->GetFirstLocalPlayerController( buildable.GetWorld() ) ) : nullptr;
}

void AKRBuildable::AcquireDecoratorForLocalPlayer()
{
	if( AKRPlayerController* const Controller = GetDecoratorViewer( *this ) )
	{
		CreateDecoratorSignificantComponents( Controller );
		// A machine with authority has just created the components itself, so the request is sent
		// from clients alone.
		if( UKRSignificantNetworkRCO* const Calls = HasAuthority() ? nullptr : Controller->GetRemoteCallObjectOfClass<UKRSignificantNetworkRCO>() )
		{
			Calls->Server_RequestDecoratorSignificantComponents( this, Controller );
		}
	}
}

void AKRBuildable::ReleaseDecoratorForLocalPlayer()
{
	if( AKRPlayerController* const Controller = GetDecoratorViewer( *this ) )
	{
		TryRemoveDecoratorSignificantComponents( Controller );

		// A building that is being destroyed cannot be named to the server any more.
		if( UKRSignificantNetworkRCO* const Calls = HasAuthority() || IsActorBeingDestroyed()
				? nullptr
				: Controller->GetRemoteCallObjectOfClass<UKRSignificantNetworkRCO>() )
		{
			Calls->Server_RemoveDecoratorSignificantComponents( this, Controller );
		}
	}
}

// May be called again for the same or another player: the controller is listed once, and existing
// components are reused. Without a controller the components are made but nobody holds them.
bool AKRBuildable::CreateDecoratorSignificantComponents( AKRPlayerController* controller )
{
	if( controller )
	{
		mActiveSignificantControllers.AddUnique( controller );
	}
	if( mGeneratedSignificantComponents.IsEmpty() )
	{
		for( USceneComponent* const Template : AKRDecorationTemplate::GetSignificantComponentsFromSubclass( mDecoratorClass ) )
		{
			USceneComponent* const Component = SpawnComponentFromTemplate( Template );
			ConfigureDynamicDecoratorComponent( Component );
			// Remembered so that RemoveDecoratorSignificantComponents can find exactly the
			// components made here.
			mGeneratedSignificantComponents.Add( Component );
		}
	}
	return true;
}

USceneComponent* AKRBuildable::SpawnComponentFromTemplate( USceneComponent* componentTemplate )
{
	// The template is passed as the archetype, so the new component starts with its property
	// values.
	USceneComponent* const Component = NewObject<USceneComponent>( this, componentTemplate->GetClass(), NAME_None, RF_NoFlags, componentTemplate );
	Component->SetupAttachment( RootComponent );
	Component->SetMobility( EComponentMobility::Static );
	// Placed before registration, because a static component should not be moved once it is
	// registered.
	Component->SetRelativeTransform( componentTemplate->GetRelativeTransform() );
	Component->RegisterComponent();
	return Component;
}

void AKRBuildable::TryRemoveDecoratorSignificantComponents( AKRPlayerController* controller )
{
	// A player who has left the game never asks for the removal, so that controller is dropped too.
	mActiveSignificantControllers.RemoveAll( [ controller ]( const AKRPlayerController* each ) { return each == controller || !IsValid( each ); } );
	// With two players listed, the first release leaves one and the components stay; the second
	// empties the list and removes them.
	if( mActiveSignificantControllers.IsEmpty() )
	{
		RemoveDecoratorSignificantComponents();
	}
}

void AKRBuildable::RemoveDecoratorSignificantComponents()
{
	// The member is emptied before anything is destroyed, so code that runs during the destruction
	// finds no half-removed list, and a later request creates a new set.
	const TArray<TObjectPtr<USceneComponent>> Components = MoveTemp( mGeneratedSignificantComponents );
	for( USceneComponent* const Component : Components )
	{
		if( IsValid( Component ) && IsValid( this ) )
		{
			Component->DestroyComponent();
		}
	}
}
