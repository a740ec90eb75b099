/*
 * Places a vehicle upright at the aimed point and spawns it as an actor of the build class.
 * Construct leaves the spawning to ConstructVehicle, which for wheeled vehicles goes through
 * SpawnVehicle and BeginSpawnVehicle, and then gives the vehicle its owner.
 */
#include "Hologram/KRVehicleHologram.h"

#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "Factory/KRFactoryCustomizationDescriptor.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerState.h"
#include "WheeledVehicles/KRVehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRVehicleHologram )

void AKRVehicleHologram::BeginPlay()
{
	check( mBuildClass );
	Super::BeginPlay();
	if( const AKRVehicle* const Vehicle = Cast<AKRVehicle>( mBuildClass.GetDefaultObject() ) )
	{
		mCustomizationData.SwatchDesc = mDefaultSwatch = Vehicle->GetDefaultSwatchCustomizationOverride( this );
		mCustomizationData.Initialize( AKRGameState::Get( GetWorld() ) );
	}
}

void AKRVehicleHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	// Only the yaw from scrolling is used, so the hologram stays level even on a slope.
	SetActorLocationAndRotation( hitResult.Location, FRotator( 0.0, ApplyScrollRotationTo( 0.f ), 0.0 ) );
}

AActor* AKRVehicleHologram::Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID )
{
	AKRVehicle* const Vehicle = ConstructVehicle( constructionID );
	check( Vehicle );
	const AKRCharacterPlayer* const Builder = Cast<AKRCharacterPlayer>( mConstructionInstigator );
	// Without a player character as the instigator, or without its player state, the vehicle gets
	// no owner.
	if( AKRPlayerState* const PlayerState = Builder ? Builder->GetPlayerState<AKRPlayerState>() : nullptr )
	{
		Vehicle->SetOwningPlayerState( PlayerState );
	}
	return Vehicle;
}

AKRVehicle* AKRVehicleHologram::BeginSpawnVehicle(
	const FTransform& transform, FNetConstructionID constructionID, ESpawnActorCollisionHandlingMethod collisionHandling ) const
{
	check( mBuildClass );
	// Spawning is deferred so that the recipe, construction ID and instigator are in place before
	// the vehicle's BeginPlay. Whoever calls this has to finish the spawning.
	AKRVehicle* const Vehicle = Cast<AKRVehicle>( GetWorld()->SpawnActorDeferred<AActor>( mBuildClass, transform, nullptr, nullptr, collisionHandling ) );
	if( !Vehicle )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s::ConstructVehicle, failed to spawn vehicle of type '%s'" ), *GetName(), *mBuildClass->GetName() );
		return nullptr;
	}
	Vehicle->mBuiltWithRecipe = mRecipe;
	Vehicle->mNetConstructionID = constructionID;
	Vehicle->mBuildEffectInstigator = mConstructionInstigator;
	return Vehicle;
}

AKRVehicle* AKRVehicleHologram::SpawnVehicle( const FTransform& transform, FNetConstructionID constructionID ) const
{
	AKRVehicle* const Vehicle = BeginSpawnVehicle( transform, constructionID, ESpawnActorCollisionHandlingMethod::AdjustIfPossibleButAlwaysSpawn );
	if( Vehicle )
	{
		// The flag says that the transform is the default one, so the vehicle keeps the place
		// given at the deferred spawn and the identity does not move it.
		Vehicle->FinishSpawning( FTransform::Identity, true );
	}
	return Vehicle;
}

AKRVehicle* AKRWheeledVehicleHologram::ConstructVehicle( FNetConstructionID constructionID ) const
{
	FTransform Transform = GetActorTransform();
	// The vehicle starts 100 units above the aimed point, clear of the ground, and settles from
	// there.
	Transform.AddToTranslation( FVector( 0.0, 0.0, 100.0 ) );
	return SpawnVehicle( Transform, constructionID );
}
