/*
 * Answers questions about the world for Blueprints, such as which actors, bases or players are
 * near a point, and changes a few settings of components and effects. The proximity checks run a
 * sphere overlap and then reduce its hits to distinct actors of one class. The base check is split
 * in two, so that callers who already have overlaps can go straight to the second half. Most
 * functions accept a null or destroyed context and answer with false, null, an empty list or a
 * fixed fallback value.
 */
#include "KRBlueprintFunctionLibrary.h"

#include "Buildables/KRBuildable.h"
#include "Components/DirectionalLightComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/Level.h"
#include "Engine/LevelStreaming.h"
#include "Engine/OverlapResult.h"
#include "Engine/World.h"
#include "Factory/KRBuildableSubsystem.h"
#include "GameFramework/GameStateBase.h"
#include "GameFramework/PlayerState.h"
#include "GameFramework/Volume.h"
#include "Kismet/GameplayStatics.h"
#include "KRLogCategories.h"
#include "NiagaraFunctionLibrary.h"
#include "NiagaraSystem.h"
#include "Particles/ParticleSystem.h"
#include "Player/KRPlayerController.h"

namespace
{
	// IsValid also rejects objects that are marked for destruction, not just null.
	UWorld* GetWorldOfValidContext( const UObject* worldContext ) { return IsValid( worldContext ) ? worldContext->GetWorld() : nullptr; }

	const AKRBuildableSubsystem* FindValidBuildableSubsystem( const UObject* worldContext )
	{
		const AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get( GetWorldOfValidContext( worldContext ) );
		return IsValid( Subsystem ) ? Subsystem : nullptr;
	}

	float GetBaseRadius( const AKRBuildableSubsystem& subsystem, float closeDistance )
	{
		// Zero or a negative distance selects the default of the subsystem.
		return closeDistance > 0.f ? closeDistance : subsystem.GetDistanceConsideredClose();
	}

	/** Returns the actors of a class among the overlaps, once each, in the order of their first overlap. */
	TArray<AActor*> GetOverlappedActorsOfClass( const TArray<FOverlapResult>& overlaps, const UClass* actorClass )
	{
		TArray<AActor*> Actors;
		// An actor with several colliding components appears once for each of them, so without
		// this set one building could count several times. The array beside it keeps the order.
		TSet<const AActor*> Seen;
		for( const FOverlapResult& Overlap : overlaps )
		{
			AActor* const Actor = Overlap.GetActor();
			if( IsValid( Actor ) && Actor->IsA( actorClass ) && !Seen.Contains( Actor ) )
			{
				Seen.Add( Actor );
				Actors.Add( Actor );
			}
		}
		return Actors;
	}

	// A stored value of -1 cannot be told apart from a missing one.
	float GetPrimitiveDataOrMinusOne( const FCustomPrimitiveData& data, int32 index ) { return data.Data.IsValidIndex( index ) ? data.Data[ index ] : -1.f; }
}

bool UKRBlueprintFunctionLibrary::HasActorBegunPlay( AActor* InActor ) { return InActor && InActor->HasActorBegunPlay(); }

AActor* UKRBlueprintFunctionLibrary::GetOuterActor( UObject* obj ) { return obj ? obj->GetTypedOuter<AActor>() : nullptr; }

bool UKRBlueprintFunctionLibrary::IsInAlwaysLoadedLevel( AActor* actor )
{
	// The world check comes first because it also covers a null or destroyed actor, which the
	// calls after it dereference.
	return GetWorldOfValidContext( actor ) && ( actor->IsInPersistentLevel( true ) || IsAlwaysLoadedLevel( actor->GetLevel() ) );
}

bool UKRBlueprintFunctionLibrary::IsAlwaysLoadedLevel( const ULevel* level )
{
	if( level && level->IsPersistentLevel() )
	{
		return true;
	}
	// A sublevel counts as well if its streaming object is set to be always loaded.
	const ULevelStreaming* const Streaming = ULevelStreaming::FindStreamingLevel( level );
	return Streaming && Streaming->ShouldBeAlwaysLoaded();
}

// ---------------------------------------------------------------------------------------------------------------------
// What is near

bool UKRBlueprintFunctionLibrary::IsLocationNearABase( const UObject* worldContext, FVector inLocation, float closeDistance )
{
	if( !IsValid( worldContext ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "Invalid world context passed to IsLocationNearABase" ) );
		return false;
	}
	const AKRBuildableSubsystem* const Subsystem = FindValidBuildableSubsystem( worldContext );
	if( !Subsystem )
	{
		UE_LOG( LogGame, Warning, TEXT( "No buildable subsystem available in IsLocationNearABase" ) );
		return false;
	}
	// The default is resolved here because the overlap needs a real radius. The second half
	// receives the result, and a positive radius passes through it unchanged.
	const float Radius = GetBaseRadius( *Subsystem, closeDistance );
	TArray<FOverlapResult> Overlaps;
	worldContext->GetWorld()->OverlapMultiByChannel( Overlaps, inLocation, FQuat::Identity, ECC_WorldStatic, FCollisionShape::MakeSphere( Radius ) );
	return IsLocationNearABaseFromResult( worldContext, inLocation, Radius, Overlaps );
}

bool UKRBlueprintFunctionLibrary::IsLocationNearABaseFromResult(
	const UObject* worldContext, FVector inLocation, float closeDistance, const TArray<FOverlapResult>& overlaps )
{
	const AKRBuildableSubsystem* const Subsystem = FindValidBuildableSubsystem( worldContext );
	if( !Subsystem )
	{
		return false;
	}
	// Works with squares throughout to avoid square roots.
	const float RadiusSquared = FMath::Square( GetBaseRadius( *Subsystem, closeDistance ) );
	int32 NumCounting = 0;
	for( AActor* const Actor : GetOverlappedActorsOfClass( overlaps, AKRBuildable::StaticClass() ) )
	{
		// The cast cannot fail, since the list was filtered by this class.
		AKRBuildable* const Buildable = CastChecked<AKRBuildable>( Actor );
		const float DistanceSquared = static_cast<float>( FVector::DistSquared( inLocation, Buildable->GetActorLocation() ) );
		// Taking off the squared half diagonal of the bounds lets large buildings count from
		// further away. With a radius of 1000, a distance of 1100 and a half diagonal of 500,
		// 1000000 is greater than 1210000 - 250000 = 960000, so the building is in range. The
		// reach is the root of the summed squares, about 1118 here, and not 1500.
		if( RadiusSquared > static_cast<float>( DistanceSquared - Buildable->GetCachedBounds().GetExtent().SizeSquared() ) )
		{
			// Buildings that do not count for a base are passed over but do not end the search.
			NumCounting += Buildable->ShouldBeConsideredForBase() ? 1 : 0;
			// The loop stops as soon as enough buildings are found. This is tested only after a
			// building in range, so without one the answer is false whatever number is needed.
			if( NumCounting >= Subsystem->GetNumFactoriesNeededForCloseCheck() )
			{
				return true;
			}
		}
	}
	return false;
}

void UKRBlueprintFunctionLibrary::GetActorsInRadius(
	UObject* WorldContextObject, FVector inLocation, float inRadius, TSubclassOf<AActor> inActorClass, TArray<AActor*>& result )
{
	const UWorld* const World = GetWorldOfValidContext( WorldContextObject );
	if( !World || !inActorClass )
	{
		return;
	}
	TArray<FOverlapResult> Overlaps;
	// Searches by object type, so how the components respond to a trace channel does not matter.
	// They still need collision that is enabled for queries.
	World->OverlapMultiByObjectType( Overlaps, inLocation, FQuat::Identity, FCollisionObjectQueryParams( FCollisionObjectQueryParams::AllObjects ),
		FCollisionShape::MakeSphere( inRadius ) );
	// Adds to the list and keeps what the caller already had in it. Duplicates are removed only
	// among the new hits.
	result.Append( GetOverlappedActorsOfClass( Overlaps, inActorClass ) );
}

float UKRBlueprintFunctionLibrary::FindClosestPlayerSq( AActor* source )
{
	constexpr float LargestCoordinate = 0x1p43f;
	// This is 2 to the power of 86, well within the range of float. It is returned if there is no
	// world or no player, so callers can compare the result with a limit without a special case.
	float Closest = LargestCoordinate * LargestCoordinate;
	const UWorld* const World = GetWorldOfValidContext( source );
	if( !World )
	{
		return Closest;
	}
	// On a client the world holds only the local player controllers, so other players are not
	// measured there.
	for( FConstPlayerControllerIterator It = World->GetPlayerControllerIterator(); It; ++It )
	{
		if( const APlayerController* const Controller = It->Get(); IsValid( Controller ) )
		{
			FVector Eyes;
			FRotator Rotation;
			// The distance runs to the player's view point and not to the location of the
			// controller.
			Controller->GetActorEyesViewPoint( Eyes, Rotation );
			// The result stays squared, so it must be compared with a squared limit: for 50
			// meters, or 5000 units, that is 25000000.
			Closest = FMath::Min( Closest, static_cast<float>( FVector::DistSquared( source->GetActorLocation(), Eyes ) ) );
		}
	}
	return Closest;
}

bool UKRBlueprintFunctionLibrary::VolumeEncompassesPoint( AVolume* volume, const FVector& inPoint, float& outDistanceToPoint, float sphereRadius )
{
	// For an invalid volume the distance is left untouched, so it has a meaning only if the volume
	// was valid.
	return IsValid( volume ) && volume->EncompassesPoint( inPoint, sphereRadius, &outDistanceToPoint );
}

bool UKRBlueprintFunctionLibrary::SegmentIntersection(
	const FVector& SegmentBeginA, const FVector& SegmentEndA, const FVector& SegmentBeginB, const FVector& SegmentEndB )
{
	FVector Intersection;
	// The test is done in the XY plane. Segments that cross when seen from above count as
	// intersecting even if one lies far higher than the other. The point of intersection is
	// dropped.
	return FMath::SegmentIntersection2D( SegmentBeginA, SegmentEndA, SegmentBeginB, SegmentEndB, Intersection );
}

TArray<AKRPlayerController*> UKRBlueprintFunctionLibrary::GetAllPlayerControllersInSession( const UObject* worldContextObject )
{
	TArray<AKRPlayerController*> Controllers;
	const UWorld* const World = GetWorldOfValidContext( worldContextObject );
	if( const AGameStateBase* const GameState = World ? World->GetGameState() : nullptr )
	{
		for( const APlayerState* const State : GameState->PlayerArray )
		{
			// Player states exist on every machine, but a controller exists only on the server and
			// on the client that owns it. The full list is therefore available on the server
			// alone, while a client gets its own controllers. Controllers of another class are
			// left out.
			if( AKRPlayerController* const Controller = State ? Cast<AKRPlayerController>( State->GetPlayerController() ) : nullptr )
			{
				Controllers.Add( Controller );
			}
		}
	}
	return Controllers;
}

// ---------------------------------------------------------------------------------------------------------------------
// Effects and the settings of components

UFXSystemAsset* UKRBlueprintFunctionLibrary::SpawnParticleSystemAtLocationFromFXSystem(
	UObject* WorldContext, UFXSystemAsset* Asset, FVector Location, FRotator Rotation, FVector Scale )
{
	// Both effect systems share the asset base class, so the type decides which spawner is used. A
	// null asset or another type spawns nothing.
	if( UNiagaraSystem* const System = Cast<UNiagaraSystem>( Asset ) )
	{
		UNiagaraFunctionLibrary::SpawnSystemAtLocation( WorldContext, System, Location, Rotation, Scale );
	}
	else if( UParticleSystem* const Emitter = Cast<UParticleSystem>( Asset ) )
	{
		UGameplayStatics::SpawnEmitterAtLocation( WorldContext, Emitter, Location, Rotation, Scale );
	}
	return nullptr;
}

float UKRBlueprintFunctionLibrary::GetPrimitiveDataFromIndex( int32 Index, UPrimitiveComponent* Component )
{
	// Reads the values currently in use by the component, which may have been changed at run time.
	return Component ? GetPrimitiveDataOrMinusOne( Component->GetCustomPrimitiveData(), Index ) : -1.f;
}

float UKRBlueprintFunctionLibrary::GetPrimitiveDefaultDataFromIndex( int32 Index, UPrimitiveComponent* Component )
{
	// Reads the defaults stored with the component, which run time changes do not touch.
	return Component ? GetPrimitiveDataOrMinusOne( Component->GetDefaultCustomPrimitiveData(), Index ) : -1.f;
}

void UKRBlueprintFunctionLibrary::SetTraceDistance( UDirectionalLightComponent* DirectionalLight, float Value )
{
	if( DirectionalLight )
	{
		DirectionalLight->TraceDistance = Value;
		// The renderer works on its own copy of the light's settings, so a directly written field
		// has no effect until the render state is rebuilt.
		DirectionalLight->MarkRenderStateDirty();
	}
}

void UKRBlueprintFunctionLibrary::SetWaterCollisionSettings( UStaticMeshComponent* Target )
{
	if( Target )
	{
		// Lets the mesh shape the navigation data even where its collision would not block
		// anything. The second call is needed as well, because a component that cannot affect
		// navigation is ignored whatever its geometry setting.
		Target->SetCustomNavigableGeometry( EHasCustomNavigableGeometry::EvenIfNotCollidable );
		Target->SetCanEverAffectNavigation( true );
	}
}

void UKRBlueprintFunctionLibrary::ED_SetMinDrawDistance( UStaticMeshComponent* Comp, float Distance )
{
	if( Comp )
	{
		Comp->MinDrawDistance = Distance;
	}
}
