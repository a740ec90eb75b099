/*
 * Decides how much each registered object matters to the viewers and passes the outcome on through
 * the events of the significance interface. The constructor ties type tags to an evaluator, which
 * rates an object for a viewpoint, and a post function, which receives the result.
 * RegisterSignificanceObject looks up that pair and hands it to the engine's manager, whose update
 * runs both. The getters need a native implementation of the interface and otherwise return a
 * fallback, while the events also reach classes that implement it only in content.
 */
#include "Rendering/KRSignificanceManager.h"

#include "Buildables/KRSplineBuildableInterface.h"
#include "Buildables/KRBuildableConveyorBase.h"
#include "Buildables/KRBuildableFactory.h"
#include "Buildables/KRBuildablePipeBase.h"
#include "Components/SceneComponent.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/Volume.h"
#include "KRLogCategories.h"
#include "Particles/ParticleSystemComponent.h"
#include "Rendering/KRSignificanceEvents.h"
#include "World/KRFoliageInstancedSMC.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSignificanceManager )

namespace
{
	/** The tags in the order of EKRSignificanceType. */
	const FName SignificanceTypeTags[] = { TEXT( "CreatureTag" ), TEXT( "AudioVolume" ), TEXT( "GenericTick" ), TEXT( "ConveyorBelt" ), TEXT( "Factory" ),
		TEXT( "LowGainSignificance" ), TEXT( "MidGainSignificance" ), TEXT( "HighGainSignificance" ), TEXT( "AmbientSoundSpline" ),
		TEXT( "CustomGainSignificance" ), TEXT( "ParticleTickSignificance" ), TEXT( "TrainSignificance" ), TEXT( "PipelineSignificance" ) };
	// This checks the number of tags but not their order, so a new type needs its tag at the
	// matching position.
	static_assert( UE_ARRAY_COUNT( SignificanceTypeTags ) == static_cast<int32>( EKRSignificanceType::MAX ) );

	/** Half the edge of the octree's root. Objects outside of it are still found, but every search tests them. */
	constexpr double SignificanceOctreeExtent = 2097152.0;

	// Includes components without collision, so that purely visual parts count too.
	FVector GetActorBoundsOrigin( const AActor& actor )
	{
		FVector Origin;
		FVector Extent;
		actor.GetActorBounds( false, Origin, Extent );
		return Origin;
	}
}

UKRSignificanceManager::UKRSignificanceManager()
	: mServerSignificanceOctree( FVector::ZeroVector, SignificanceOctreeExtent )
{
	using EType = EKRSignificanceType;
	// GetClosestGainSignificanceData starts from the first entry and lets the earlier one win a
	// tie, so the order matters and the list must not be empty.
	mGainSignificanceData = { { EType::LowGainSignificance, 500 }, { EType::MidGainSignificance, 1000 }, { EType::HighGainSignificance, 1500 },
		{ EType::CustomGainSignificance, 1500 } };

	const auto Configure = [ this ]( EType type, EPostSignificanceType postType, auto evaluator, auto postFunction )
	{ SignificanceTypeConfigs.Add( { GetTagFromTagEnum( type ), postType, evaluator, postFunction, 100, 0 } ); };
	// Concurrent post functions run on worker threads right after the evaluation, so they may only
	// do what is allowed there. Sequential ones run on the game thread.
	constexpr EPostSignificanceType Concurrent = EPostSignificanceType::Concurrent;
	constexpr EPostSignificanceType Sequential = EPostSignificanceType::Sequential;

	// CreatureTag, ConveyorBelt and PipelineSignificance get no config here, and
	// RegisterSignificanceObject ignores a type without one.
	Configure( EType::GenericTick, Concurrent, &GenericTickSignificance, &GenericTickPostSignificance );
	Configure( EType::ParticleTickSignificance, Concurrent, &ParticleTickSignificance, &ParticleTickPostSignificance );
	Configure( EType::Factory, Sequential, &FactorySignificance, &FactoryPostSignificance );
	Configure( EType::LowGainSignificance, Sequential, &LowDistanceSignificance, &GainSignificanceOnDistancePostSignificance );
	Configure( EType::MidGainSignificance, Sequential, &MidDistanceSignificance, &GainSignificanceOnDistancePostSignificance );
	Configure( EType::HighGainSignificance, Sequential, &HighDistanceSignificance, &GainSignificanceOnDistancePostSignificance );
	Configure( EType::CustomGainSignificance, Sequential, &CustomDistanceSignificance, &GainSignificanceOnDistancePostSignificance );
	Configure( EType::AudioVolume, Sequential, &AudioVolumeSignificance, &AudioVolumePostSignificance );
	Configure( EType::AmbientSoundSpline, Sequential, &AmbientSoundSplineSignificance, &AmbientSoundSplinePostSignificance );
	Configure( EType::TrainSignificance, Sequential, &TrainSignificance, &TrainPostSignificance );
}

void UKRSignificanceManager::Update( TArrayView<const FTransform> viewpoints )
{
	// While disabled, neither the ratings nor the net significance are refreshed.
	if( mIsEnabled )
	{
		check( viewpoints.Num() >= 0 );
		Super::Update( viewpoints );
		UpdateNetSignificance();
	}
}

FName UKRSignificanceManager::GetTagFromTagEnum( EKRSignificanceType type )
{
	// MAX is no real type and gives the empty name, which also keeps the index inside the array.
	return type < EKRSignificanceType::MAX ? SignificanceTypeTags[ static_cast<int32>( type ) ] : FName();
}

void UKRSignificanceManager::RegisterSignificanceObject( UObject* object, EKRSignificanceType SignificanceType )
{
	if( !mIsEnabled )
	{
		return;
	}
	check( SignificanceType != EKRSignificanceType::MAX );

	const FName Tag = GetTagFromTagEnum( SignificanceType );
	if( const FSignificanceTypeConfig* Config = SignificanceTypeConfigs.FindByPredicate( [ Tag ]( const auto& config ) { return config.Tag == Tag; } ) )
	{
		RegisterObject( object, Tag, Config->SignificanceFunction, Config->PostSignificanceType, Config->PostSignificanceFunction );
	}
}

void UKRSignificanceManager::OnComponentActivationChange( UParticleSystemComponent* component, bool isActivated )
{
	UKRSignificanceManager* Manager = component ? Get<UKRSignificanceManager>( component->GetWorld() ) : nullptr;
	// The last condition filters out repeated calls, so that a component is not registered twice
	// or removed twice.
	if( !IsValid( Manager ) || !component->ShouldManageSignificance() || component->bIsManagingSignificance == isActivated )
	{
		return;
	}

	// Records the state that the condition above compares with, so it has to change together with
	// the registration.
	component->SetManagingSignificance( isActivated );
	if( isActivated )
	{
		Manager->RegisterSignificanceObject( component, EKRSignificanceType::ParticleTickSignificance );
	}
	else
	{
		Manager->UnregisterObject( component );
	}
}

// An object with a range of its own gets the custom band, whatever range is passed in. For the
// others the nearest band wins: 700 is 200 away from the low band and 300 from the middle one, so
// it gets the low one.
FGainSignificanceData UKRSignificanceManager::GetClosestGainSignificanceData( UObject* object, float range ) const
{
	const bool HasOwnRange = GetSignificanceRange( object ) > 0.f;
	const auto GetDifference = [ range ]( const FGainSignificanceData& band ) { return FMath::Abs( static_cast<float>( band.RangeKey ) - range ); };

	FGainSignificanceData Closest = mGainSignificanceData[ 0 ];
	for( const FGainSignificanceData& Band : mGainSignificanceData )
	{
		if( HasOwnRange && Band.SignificanceType == EKRSignificanceType::CustomGainSignificance )
		{
			return Band;
		}
		// The strict comparison keeps the earlier band on a tie. At 1500 the high and the custom
		// band fit equally well, and the high one is returned.
		if( GetDifference( Band ) < GetDifference( Closest ) )
		{
			Closest = Band;
		}
	}
	return Closest;
}

void UKRSignificanceManager::DumpSignificanceManagedObjects() const
{
	TArray<FManagedObjectInfo*> Infos;
	GetManagedObjects( Infos );

	UE_LOG( LogGame, Log, TEXT( "Num Managed Objects: %i" ), Infos.Num() );
	for( const FManagedObjectInfo* Info : Infos )
	{
		UE_LOG( LogGame, Log, TEXT( "Object: %s, Tag: %s, Significance: %f" ), *GetNameSafe( Info->GetObject() ), *Info->GetTag().ToString(),
			Info->GetSignificance() );
	}
}

float UKRSignificanceManager::GetSignificanceRange( UObject* object ) const
{
	IKRSignificanceInterface* Native = Cast<IKRSignificanceInterface>( object );
	// Zero stands for having no range of its own, which GetClosestGainSignificanceData tests for.
	return Native ? Native->GetSignificanceRange() : 0.f;
}

FVector UKRSignificanceManager::GetObjectLocation( UObject* object ) const
{
	// The special cases come before the general lookup, because a volume is also an actor and
	// would otherwise be placed at its pivot. Foliage, volumes and spline buildings can extend far
	// from that point, so the centre of their bounds is used.
	if( const UKRFoliageInstancedSMC* Foliage = Cast<UKRFoliageInstancedSMC>( object ); Foliage && Foliage->GetOwner() )
	{
		return GetActorBoundsOrigin( *Foliage->GetOwner() );
	}
	if( const AVolume* Volume = Cast<AVolume>( object ) )
	{
		return Volume->GetBounds().Origin;
	}
	if( const IKRSplineBuildableInterface* SplineBuildable = Cast<IKRSplineBuildableInterface>( object ) )
	{
		return SplineBuildable->GetSplineBoundingBox().GetCenter();
	}
	return GetObjectLocation_Old( object );
}

// An object that is neither a scene component nor an actor counts as being at the world origin.
// The function is static, so the evaluators can call it without a manager.
FVector UKRSignificanceManager::GetObjectLocation_Old( UObject* object )
{
	if( const USceneComponent* Component = Cast<USceneComponent>( object ) )
	{
		return Component->GetComponentLocation();
	}
	const AActor* Actor = Cast<AActor>( object );
	return Actor ? Actor->GetActorLocation() : FVector::ZeroVector;
}

bool UKRSignificanceManager::GetIsTickManaged( UObject* object ) const
{
	const IKRSignificanceInterface* Native = Cast<IKRSignificanceInterface>( object );
	return Native && Native->DoesReduceTick();
}

int32 UKRSignificanceManager::GetNumTickLevels( UObject* object ) const
{
	const IKRSignificanceInterface* Native = Cast<IKRSignificanceInterface>( object );
	// The -1 sets an object without the native interface apart from one that reports 0 levels.
	return Native ? Native->NumTickLevels() : -1;
}

float UKRSignificanceManager::GetTickExponent( UObject* object ) const
{
	const IKRSignificanceInterface* Native = Cast<IKRSignificanceInterface>( object );
	return Native ? Native->GetTickExponent() : -1.f;
}

void UKRSignificanceManager::SetIsSignificance( UObject* object, bool isSignificant )
{
	// Only sets the state on the object and fires no event, unlike the loss and gain functions
	// below.
	if( IKRSignificanceInterface* Native = Cast<IKRSignificanceInterface>( object ) )
	{
		Native->SetIsSignificant( isSignificant );
	}
}

void UKRSignificanceManager::OnSignificanceLoss( UObject* object, EPostSignificanceType postType )
{
	// The class is tested instead of casting, because the cast fails for an interface that is
	// implemented only in content.
	if( ReceivesSignificanceEvents( object ) )
	{
		IKRSignificanceInterface::Execute_LostSignificance( object );
	}
}

void UKRSignificanceManager::OnSignificanceGain( UObject* object, EPostSignificanceType postType )
{
	if( ReceivesSignificanceEvents( object ) )
	{
		IKRSignificanceInterface::Execute_GainedSignificance( object );
	}
}

void UKRSignificanceManager::OnSignificanceTickRateUpdate( UObject* object, int32 tickLevel, int32 numTickLevels )
{
	if( ReceivesSignificanceEvents( object ) )
	{
		constexpr float LowestLevelInterval = 0.5f;
		// The highest level ticks every frame and level 0 every half second. With 5 levels, level
		// 2 gives ( 1 - 2 / 4 ) * 0.5 = 0.25 seconds. A single level gives 0, which also avoids a
		// division by zero.
		const float Interval = numTickLevels > 1 ? ( 1.f - static_cast<float>( tickLevel ) / static_cast<float>( numTickLevels - 1 ) ) * LowestLevelInterval
												 : 0.f;
		// Level -1 is reported through the last argument, which is then false.
		IKRSignificanceInterface::Execute_UpdateSignificanceTickRate( object, Interval, tickLevel != -1 );
	}
}
