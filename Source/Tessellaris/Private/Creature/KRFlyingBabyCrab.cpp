#include "Creature/KRFlyingBabyCrab.h"

#include "Character/KRCharacterPlayer.h"
#include "Components/PrimitiveComponent.h"
#include "Creature/KRCrabHatcher.h"
#include "Creature/KRCreatureSubsystem.h"
#include "DamageTypes/KRDamageType.h"
#include "Engine/OverlapResult.h"
#include "Engine/World.h"
#include "GameFramework/Controller.h"
#include "GameFramework/ProjectileMovementComponent.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "KRWhenReady.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerState.h"
#include "TimerManager.h"
#include "WheeledVehicles/KRWheeledVehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFlyingBabyCrab )

/** The home of a hatched crab, relative to its hatcher. */
static const FVector HomeAboveHatcher( 0.0, 0.0, 500.0 );

AKRFlyingBabyCrab::AKRFlyingBabyCrab()
{
	PrimaryActorTick.bCanEverTick = false;
	mProjectileMovementComponent = CreateDefaultSubobject<UProjectileMovementComponent>( TEXT( "ProjectileMovement" ) );
	mProjectileMovementComponent->ProjectileGravityScale = 0.f;
	mProjectileMovementComponent->bShouldBounce = true;
	mProjectileMovementComponent->bInterpMovement = true;
	mProjectileMovementComponent->bInterpRotation = true;
}

void AKRFlyingBabyCrab::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRFlyingBabyCrab, mCurrentTarget );
	DOREPLIFETIME_CONDITION( AKRFlyingBabyCrab, mMovementSpeed, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRFlyingBabyCrab, mMovementSpeedCombat, COND_InitialOnly );
}

// ---------------------------------------------------------------------------------------------------------------------
// Life and death

void AKRFlyingBabyCrab::BeginPlay()
{
	Super::BeginPlay();
	if( HasAuthority() )
	{
		OnClientSubsystemsValid();
		BeginPlayOnServer();
	}
	else
	{
		UKRWhenReady::Call( this, [ this ]( AKRCreatureSubsystem& ) { OnClientSubsystemsValid(); } );
	}
	mParentCrabHatcher = Cast<AKRCrabHatcher>( GetOwner() );
}

void AKRFlyingBabyCrab::OnClientSubsystemsValid()
{
	if( AKRCreatureSubsystem* const Subsystem = AKRCreatureSubsystem::Get( GetWorld() ) )
	{
		Subsystem->RegisterFlyingBabyCrab( this );
	}
	else
	{
		UE_LOG(
			LogGame, Error, TEXT( "[%d] Tried to register flying baby crab to creature subsystem, but creature subsystem is null. " ), int32( GetNetMode() ) );
	}
}

void AKRFlyingBabyCrab::BeginPlayOnServer()
{
	const auto DrawFrom = []( const FFloatInterval& interval ) { return interval.Interpolate( FMath::FRand() ); };
	mMovementSpeed = DrawFrom( mMovementSpeedRange );
	mMovementSpeedCombat = DrawFrom( mMovementSpeedRangeCombat );
	UpdateMaxSpeed();
	RestartAggroTimer( true );
	mHomeLocation = GetOwner() ? GetOwner()->GetActorTransform().TransformPosition( HomeAboveHatcher ) : GetActorLocation();
	mErraticMovementOffset = FMath::FRand();
	mActiveAvoidanceRadius = DrawFrom( mAvoidanceRadius );

	if( UPrimitiveComponent* const Body = Cast<UPrimitiveComponent>( GetRootComponent() ) )
	{
		Body->OnComponentBeginOverlap.AddUniqueDynamic( this, &AKRFlyingBabyCrab::OnOverlapBegin );
	}
	OnTakeAnyDamage.AddUniqueDynamic( this, &AKRFlyingBabyCrab::OnDamageReceived );
}

void AKRFlyingBabyCrab::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	if( AKRCreatureSubsystem* const Subsystem = AKRCreatureSubsystem::Get( GetWorld() ) )
	{
		Subsystem->UnregisterFlyingBabyCrab( this );
	}
	GetWorldTimerManager().ClearTimer( mAggroTimerHandle );
}

void AKRFlyingBabyCrab::Explode()
{
	if( !mHasExploded )
	{
		NotifyExplosion();
		Destroy();
	}
}

void AKRFlyingBabyCrab::Destroyed()
{
	Super::Destroyed();
	if( HasAuthority() )
	{
		// A client also destroys its copy of a crab that has only left its sight, so it must be told of the explosion.
		TearOff();
		NotifyExplosion();
	}
}

void AKRFlyingBabyCrab::TornOff()
{
	Super::TornOff();
	Explode();
}

void AKRFlyingBabyCrab::NotifyExplosion()
{
	if( !mHasExploded )
	{
		mHasExploded = true;
		OnExplode();
	}
}

void AKRFlyingBabyCrab::OnDamageReceived( AActor* damagedActor, float damage, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser )
{
	AKRCharacterPlayer* const Attacker = IsValid( instigatedBy ) ? Cast<AKRCharacterPlayer>( instigatedBy->GetPawn() ) : nullptr;
	if( Attacker )
	{
		RegisterHostilePlayer( Attacker );
		for( AKRFlyingBabyCrab* const Crab : mNearbyBabyCrabs )
		{
			if( IsValid( Crab ) )
			{
				Crab->RegisterHostilePlayer( Attacker );
			}
		}
		if( IsValid( mParentCrabHatcher ) )
		{
			mParentCrabHatcher->RegisterHostilePlayer( Attacker );
		}
	}
	Destroy();
}

void AKRFlyingBabyCrab::OnOverlapBegin( UPrimitiveComponent* overlappedComponent, AActor* otherActor, UPrimitiveComponent* otherComponent, int32 otherBodyIndex,
	bool isFromSweep, const FHitResult& sweepResult )
{
	if( !otherActor || IsActorBeingDestroyed() )
	{
		return;
	}
	if( AKRCharacterBase* const Character = Cast<AKRCharacterBase>( otherActor ) )
	{
		if( mCharacterLaunchForce > 0.f )
		{
			const FVector Away = ( Character->GetActorLocation() - GetActorLocation() ).GetSafeNormal();
			Character->LaunchCharacter( Away * mCharacterLaunchForce, false, false );
		}
	}
	else if( !otherActor->IsA<AKRWheeledVehicle>() )
	{
		return;
	}
	if( !IsValid( otherActor ) || otherActor->IsActorBeingDestroyed() )
	{
		return;
	}
	// If the other one has moved, the sweep has hit the crab.
	FHitResult Hit = sweepResult;
	Hit.HitObjectHandle = otherActor;
	Hit.Component = otherComponent;
	for( UKRDamageType* const DamageType : mDamageTypes )
	{
		if( IsValid( DamageType ) )
		{
			DamageType->ProcessDamage( Hit, nullptr, this, DamageType->mDamageAmount, {} );
		}
		else
		{
			UE_LOG( LogGame, Error, TEXT( "%s has an empty entry in its list of damage types." ), *GetName() );
		}
	}
	Destroy();
}

// ---------------------------------------------------------------------------------------------------------------------
// The target

void AKRFlyingBabyCrab::RestartAggroTimer( bool isFirst )
{
	if( !GetWorld() )
	{
		return;
	}
	if( mAggroTickRate <= 0.f )
	{
		GetWorldTimerManager().SetTimerForNextTick( this, &AKRFlyingBabyCrab::UpdateAggro );
		return;
	}
	// A delay of 0 would clear the timer.
	const float Delay = isFirst ? FMath::Max( FMath::FRand() * mAggroTickRate, KINDA_SMALL_NUMBER ) : mAggroTickRate;
	GetWorldTimerManager().SetTimer( mAggroTimerHandle, this, &AKRFlyingBabyCrab::UpdateAggro, Delay );
}

void AKRFlyingBabyCrab::UpdateAggro()
{
	TArray<FOverlapResult> Overlaps;
	FCollisionObjectQueryParams ObjectTypes( ECC_Pawn );
	ObjectTypes.AddObjectTypesToQuery( ECC_Vehicle );
	GetWorld()->OverlapMultiByObjectType( Overlaps, GetActorLocation(), FQuat::Identity, ObjectTypes, FCollisionShape::MakeSphere( mAggroRadius ) );

	TArray<AActor*> Targets;
	for( const FOverlapResult& Overlap : Overlaps )
	{
		AActor* const Actor = Overlap.GetActor();
		if( !Targets.Contains( Actor ) && IsValidTarget( Actor ) )
		{
			Targets.Add( Actor );
		}
	}
	SetCurrentTarget( SelectAggroTarget( Targets ) );
	RestartAggroTimer( false );
}

AActor* AKRFlyingBabyCrab::SelectAggroTarget( const TArray<AActor*>& targets ) const
{
	AActor* Nearest = nullptr;
	float NearestDistanceSq = 0.f;
	for( AActor* const Target : targets )
	{
		const float DistanceSq = static_cast<float>( FVector::DistSquared( Target->GetActorLocation(), GetActorLocation() ) );
		if( !Nearest || DistanceSq < NearestDistanceSq )
		{
			Nearest = Target;
			NearestDistanceSq = DistanceSq;
		}
	}
	return Nearest;
}

bool AKRFlyingBabyCrab::IsValidTarget( AActor* actor ) const
{
	const AKRVehicle* const Vehicle = Cast<AKRVehicle>( actor );
	AKRCharacterPlayer* const Player = Vehicle ? Vehicle->GetDriver() : Cast<AKRCharacterPlayer>( actor );
	if( !IsValid( Player ) )
	{
		return false;
	}
	const AKRPlayerState* const State = Player->GetControllingPlayerState();
	const EPlayerHostilityMode Mode = State ? State->GetCreatureHostility() : EPlayerHostilityMode::PHM_Default;
	return Mode != EPlayerHostilityMode::PHM_Passive && ( Mode != EPlayerHostilityMode::PHM_Retaliate || mHostilePlayers.Contains( Player ) );
}

void AKRFlyingBabyCrab::RegisterHostilePlayer( AKRCharacterPlayer* player )
{
	if( IsValid( player ) )
	{
		mHostilePlayers.AddUnique( player );
	}
}

void AKRFlyingBabyCrab::SetCurrentTarget( AActor* target )
{
	if( target == mCurrentTarget )
	{
		return;
	}
	if( AKRCharacterPlayer* const OldPlayer = Cast<AKRCharacterPlayer>( mCurrentTarget ) )
	{
		OldPlayer->UnregisterPerceivingActor( this );
	}
	mCurrentTarget = target;
	if( AKRCharacterPlayer* const NewPlayer = Cast<AKRCharacterPlayer>( target ) )
	{
		NewPlayer->RegisterPerceivingActor( this );
	}
	OnCurrentTargetChanged( mCurrentTarget );
}

void AKRFlyingBabyCrab::OnCurrentTargetChanged_Implementation( AActor* newTarget ) { UpdateMaxSpeed(); }

void AKRFlyingBabyCrab::UpdateMaxSpeed()
{
	if( IsValid( mProjectileMovementComponent ) )
	{
		mProjectileMovementComponent->MaxSpeed = IsValid( mCurrentTarget ) ? mMovementSpeedCombat : mMovementSpeed;
	}
}
