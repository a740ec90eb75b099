/*
 * Registers objects with the significance manager of their world, removes them again, and decides
 * whether an impact effect is worth spawning. Registrations by type share one preparation, which
 * either hands back a manager or has already dealt with the object. Removals by type all end in
 * one generic function. The impact checks go from cheap to costly: who caused the impact, the
 * distance to the nearest local viewer, the view cone, and last a line trace.
 */
#include "KRBlueprintFunctionLibrary.h"

#include "Camera/PlayerCameraManager.h"
#include "Engine/World.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "Player/KRPlayerController.h"
#include "Rendering/KRSignificanceEvents.h"
#include "Rendering/KRSignificanceManager.h"

namespace
{
	/** Returns the significance manager of the context's world. Returns null if there is none, or if the context or the object is null. */
	UKRSignificanceManager* FindSignificanceManagerFor( const UObject* context, const UObject* object )
	{
		return context && object ? UKRBlueprintFunctionLibrary::GetSignificanceManager( context->GetWorld() ) : nullptr;
	}

	/** Prepares the object for a registration by type, and returns the manager that takes it. Without an enabled manager, the object gains at once. */
	UKRSignificanceManager* PrepareSignificanceRegistration( const UObject* context, UObject* object )
	{
		// An object that does not receive the events is neither registered nor told that it
		// gained.
		if( !context || !ReceivesSignificanceEvents( object ) )
		{
			return nullptr;
		}

		UKRSignificanceManager* Manager = FindSignificanceManagerFor( context, object );
		if( !Manager || !Manager->mIsEnabled )
		{
			// With no manager to report a gain later, the object would otherwise wait for one
			// forever.
			IKRSignificanceInterface::Execute_GainedSignificance( object );
			return nullptr;
		}
		// The cast succeeds only for classes that implement the interface in C++, so pure
		// blueprint implementers get no setup call. The setup runs before the caller registers the
		// object.
		if( IKRSignificanceInterface* Native = Cast<IKRSignificanceInterface>( object ) )
		{
			Native->SetupForSignificance();
		}
		return Manager;
	}

	// A null manager means that the preparation has finished the matter, so there is nothing left
	// to do.
	void AddSignificanceByType( const UObject* context, UObject* object, EKRSignificanceType type )
	{
		if( UKRSignificanceManager* Manager = PrepareSignificanceRegistration( context, object ) )
		{
			Manager->RegisterSignificanceObject( object, type );
		}
	}

	/** Returns the squared distance from the location to the nearest local viewer, but at most twice the squared cull distance. */
	float GetNearestViewerDistanceSquared( const UWorld& world, const FVector& location, float cullDistanceSquared )
	{
		// The start value also serves as the answer for nobody near. With a cull distance of 1000
		// it is 2,000,000, which is above the limit of 1,000,000, so callers reject it without a
		// special case.
		float Nearest = 2.f * cullDistanceSquared;
		for( FConstPlayerControllerIterator It = world.GetPlayerControllerIterator(); It; ++It )
		{
			// A server also has controllers for remote players, whose views do not count here.
			if( const APlayerController* Controller = It->Get(); Controller && Controller->IsLocalController() )
			{
				FVector ViewLocation;
				FRotator ViewRotation;
				Controller->GetActorEyesViewPoint( ViewLocation, ViewRotation );
				if( const double DistanceSquared = FVector::DistSquared( ViewLocation, location ); DistanceSquared <= Nearest )
				{
					Nearest = static_cast<float>( DistanceSquared );
				}
			}
		}
		return Nearest;
	}

	// Tests the view cone first and traces only for an impact inside it.
	bool CanViewerSeeImpact( const APlayerController& controller, const FVector& location, bool skipLOSCheck )
	{
		// The field of view comes from the camera manager, so without one there is no cone to
		// test.
		if( !controller.PlayerCameraManager )
		{
			return false;
		}
		FVector ViewLocation;
		FRotator ViewRotation;
		controller.GetActorEyesViewPoint( ViewLocation, ViewRotation );

		// The cone opens by almost the whole field of view to each side, so that effects just off the screen are spawned too.
		const float MinCosine = FMath::Cos( FMath::DegreesToRadians( controller.PlayerCameraManager->GetFOVAngle() ) - 0.1f );
		// The dot product of two unit vectors is the cosine of the angle between them, so a larger
		// value means closer to the view direction. A field of view of 90 degrees is 1.571
		// radians; less 0.1 that leaves 1.471, with a cosine of about 0.1, so impacts up to some
		// 84 degrees off the view direction pass.
		const bool IsInCone = FVector::DotProduct( ( location - ViewLocation ).GetSafeNormal(), ViewRotation.Vector() ) > MinCosine;
		if( !IsInCone || skipLOSCheck )
		{
			return IsInCone;
		}

		FCollisionQueryParams Params;
		if( const APawn* Pawn = controller.GetPawn() )
		{
			// The viewer's own pawn stands at or near the end of the trace and could block it.
			Params.AddIgnoredActor( Pawn );
		}
		// The trace returns true when something blocks it, so a hit means that the impact is
		// hidden.
		return !controller.GetWorld()->LineTraceTestByChannel( location, ViewLocation, ECC_Camera, Params );
	}
}

// Can return null, so the functions here test the result before they use it.
UKRSignificanceManager* UKRBlueprintFunctionLibrary::GetSignificanceManager( UWorld* world )
{
	return USignificanceManager::Get<UKRSignificanceManager>( world );
}

// Takes objects without asking whether they receive significance events or whether the manager is
// enabled, unlike the registrations by type.
void UKRBlueprintFunctionLibrary::AddStaticSignificance( UObject* WorldContextObject, UObject* Object )
{
	static const FName StaticTag( TEXT( "StaticGainLossSignificance" ) );
	if( UKRSignificanceManager* Manager = FindSignificanceManagerFor( WorldContextObject, Object ) )
	{
		Manager->RegisterStaticObject( Object, StaticTag, USignificanceManager::EPostSignificanceType::Sequential );
	}
}

void UKRBlueprintFunctionLibrary::RemoveStaticSignificance( UObject* WorldContextObject, UObject* Object )
{
	if( UKRSignificanceManager* Manager = FindSignificanceManagerFor( WorldContextObject, Object ) )
	{
		Manager->RemoveStaticObject( Object );
	}
}

// Differs from the typed functions below only in the type it passes on; AddSignificanceByType does
// the checks.
void UKRBlueprintFunctionLibrary::AddGenericTickObjectToSignificanceManager( UObject* WorldContextObject, UObject* obj )
{
	AddSignificanceByType( WorldContextObject, obj, EKRSignificanceType::GenericTick );
}

void UKRBlueprintFunctionLibrary::AddFactoryObjectToSignificanceManager( UObject* WorldContextObject, UObject* obj )
{
	AddSignificanceByType( WorldContextObject, obj, EKRSignificanceType::Factory );
}

void UKRBlueprintFunctionLibrary::AddConveyorBeltToSignificanceManager( UObject* WorldContextObject, UObject* obj )
{
	AddSignificanceByType( WorldContextObject, obj, EKRSignificanceType::ConveyorBelt );
}

void UKRBlueprintFunctionLibrary::AddPipelineToSignificanceManager( UObject* WorldContextObject, UObject* obj )
{
	AddSignificanceByType( WorldContextObject, obj, EKRSignificanceType::PipelineSignificance );
}

void UKRBlueprintFunctionLibrary::AddAudioVolumeToSignificanceManager( UObject* WorldContextObject, UObject* obj )
{
	AddSignificanceByType( WorldContextObject, obj, EKRSignificanceType::AudioVolume );
}

void UKRBlueprintFunctionLibrary::AddAmbientSoundSplineToSignificanceManager( UObject* WorldContextObject, UObject* obj )
{
	AddSignificanceByType( WorldContextObject, obj, EKRSignificanceType::AmbientSoundSpline );
}

void UKRBlueprintFunctionLibrary::AddTrainToSignificanceManager( UObject* WorldContextObject, UObject* obj )
{
	AddSignificanceByType( WorldContextObject, obj, EKRSignificanceType::TrainSignificance );
}

// The caller gives a distance, not a type. The manager picks the significance data for that
// distance, and the object is registered under the type of that data.
void UKRBlueprintFunctionLibrary::AddGainSignificanceObjectToSignificanceManager( UObject* WorldContextObject, UObject* obj, float desiredGainDistance )
{
	if( UKRSignificanceManager* Manager = PrepareSignificanceRegistration( WorldContextObject, obj ) )
	{
		Manager->RegisterSignificanceObject( obj, Manager->GetClosestGainSignificanceData( obj, desiredGainDistance ).SignificanceType );
	}
}

// Repeats the conditions of the registration, since an object that failed them was never handed to
// the manager. The type is not needed to remove an object.
void UKRBlueprintFunctionLibrary::RemoveFromSignificanceManagerGeneric( UObject* WorldContextObject, UObject* obj )
{
	UKRSignificanceManager* Manager = FindSignificanceManagerFor( WorldContextObject, obj );
	if( Manager && Manager->mIsEnabled && ReceivesSignificanceEvents( obj ) )
	{
		Manager->UnregisterObject( obj );
	}
}

// As with the other typed removals below, the name only mirrors its Add function. The type plays
// no part, so the generic function does the same.
void UKRBlueprintFunctionLibrary::RemoveGenericTickObjectFromSignificanceManager( UObject* WorldContextObject, UObject* obj )
{
	RemoveFromSignificanceManagerGeneric( WorldContextObject, obj );
}

void UKRBlueprintFunctionLibrary::RemoveFactoryObjectFromSignificanceManager( UObject* WorldContextObject, UObject* obj )
{
	RemoveFromSignificanceManagerGeneric( WorldContextObject, obj );
}

void UKRBlueprintFunctionLibrary::RemoveConveyorBeltFromSignificanceManager( UObject* WorldContextObject, UObject* obj )
{
	RemoveFromSignificanceManagerGeneric( WorldContextObject, obj );
}

void UKRBlueprintFunctionLibrary::RemoveGainSignificanceObjectFromSignificanceManager( UObject* WorldContextObject, UObject* obj )
{
	RemoveFromSignificanceManagerGeneric( WorldContextObject, obj );
}

void UKRBlueprintFunctionLibrary::RemoveAudioVolumeFromSignificanceManager( UObject* WorldContextObject, UObject* obj )
{
	RemoveFromSignificanceManagerGeneric( WorldContextObject, obj );
}

void UKRBlueprintFunctionLibrary::RemoveAmbientSoundSplineFromSignificanceManager( UObject* WorldContextObject, UObject* obj )
{
	RemoveFromSignificanceManagerGeneric( WorldContextObject, obj );
}

void UKRBlueprintFunctionLibrary::RemoveTrainFromSignificanceManager( UObject* WorldContextObject, UObject* obj )
{
	RemoveFromSignificanceManagerGeneric( WorldContextObject, obj );
}

// The object serves as its own context, so it must already belong to a world. Null is ignored.
void UKRBlueprintFunctionLibrary::AddToServerSideSignificanceOctTree( UObject* obj )
{
	if( UKRSignificanceManager* Manager = FindSignificanceManagerFor( obj, obj ) )
	{
		Manager->AddObjectToSignificanceOctTree( obj );
	}
}

// Finds the manager through the object's world as well, so it has to run while the object still
// has one.
void UKRBlueprintFunctionLibrary::RemoveFromServerSideSignificanceOctTree( UObject* obj )
{
	if( UKRSignificanceManager* Manager = FindSignificanceManagerFor( obj, obj ) )
	{
		Manager->RemoveObjectFromSignificanceOctTree( obj );
	}
}

// The cast to a player controller leaves out pawns that an AI controls on this machine.
bool UKRBlueprintFunctionLibrary::IsLocallyHumanControlled( APawn* pawn )
{
	return pawn && pawn->IsLocallyControlled() && Cast<APlayerController>( pawn->GetController() );
}

// Stops at the first local controller. If that one is of another class the result is null, even if
// a later one would fit.
AKRPlayerController* UKRBlueprintFunctionLibrary::GetLocalPlayerController( const UObject* worldContext )
{
	const UWorld* const World = IsValid( worldContext ) ? worldContext->GetWorld() : nullptr;
	if( !World )
	{
		return nullptr;
	}
	for( auto It = World->GetPlayerControllerIterator(); It; ++It )
	{
		if( APlayerController* const Controller = It->Get(); IsValid( Controller ) && Controller->IsLocalController() )
		{
			return Cast<AKRPlayerController>( Controller );
		}
	}
	return nullptr;
}

bool UKRBlueprintFunctionLibrary::ImpactEffectIsRelevant(
	UObject* worldContext, APawn* instigator, FVector spawnLocation, float visibleCullDistance, float alwaysSuccessDistance, bool skipLOSCheck )
{
	// Players get the effects of their own pawn whatever the distance or view, and even without a
	// world.
	if( IsLocallyHumanControlled( instigator ) )
	{
		return true;
	}
	const UWorld* World = worldContext ? worldContext->GetWorld() : nullptr;
	if( !World )
	{
		return false;
	}

	const float CullDistanceSquared = FMath::Square( visibleCullDistance );
	const float NearestSquared = GetNearestViewerDistanceSquared( *World, spawnLocation, CullDistanceSquared );
	// Also ends the check where there is no local viewer, as on a dedicated server, because the
	// distance then stays at twice the squared limit.
	if( NearestSquared > CullDistanceSquared )
	{
		return false;
	}
	// Close impacts skip the view test. With an alwaysSuccessDistance of 1000 and a viewer at 800,
	// 1,000,000 is greater than 640,000, so the effect is spawned even behind the viewer.
	if( FMath::Square( alwaysSuccessDistance ) > NearestSquared )
	{
		return true;
	}

	// One local viewer who sees the impact is enough, and it need not be the nearest one.
	for( FConstPlayerControllerIterator It = World->GetPlayerControllerIterator(); It; ++It )
	{
		if( const APlayerController* Controller = It->Get();
			Controller && Controller->IsLocalController() && CanViewerSeeImpact( *Controller, spawnLocation, skipLOSCheck ) )
		{
			return true;
		}
	}
	return false;
}

// Leaves out the view cone and the trace. An impact exactly at the cull distance fails here, while
// ImpactEffectIsRelevant still goes on to its other tests.
bool UKRBlueprintFunctionLibrary::ImpactEffectIsWithinDistance( UObject* worldContext, APawn* instigator, FVector spawnLocation, float visibleCullDistance )
{
	if( IsLocallyHumanControlled( instigator ) )
	{
		return true;
	}
	const UWorld* World = worldContext ? worldContext->GetWorld() : nullptr;
	const float CullDistanceSquared = FMath::Square( visibleCullDistance );
	return World && CullDistanceSquared > GetNearestViewerDistanceSquared( *World, spawnLocation, CullDistanceSquared );
}
