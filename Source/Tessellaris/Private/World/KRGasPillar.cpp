/*
 * Runs a gas pillar: its damage area, its nearby effects and the screen effect for a local player
 * inside the gas. Overlap events insert this actor into the world as a post process volume and
 * take it out again, while significance switches effects and ticking on and off. When the pillar
 * fractures or is destroyed, the gas parts are shut down and the nearby cloud is told, so that it
 * can drop this pillar's location.
 */
#include "World/KRGasPillar.h"

#include "AkComponent.h"
#include "Algo/NoneOf.h"
#include "Atmosphere/KRSharedPostProcessSettings.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/SphereComponent.h"
#include "Components/StaticMeshComponent.h"
#include "DamageTypes/KRDotComponent.h"
#include "Engine/World.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRLogCategories.h"
#include "Particles/ParticleSystemComponent.h"
#include "World/KRGasPillarCloud.h"
#include "World/KRNearbyEffects.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGasPillar )

AKRGasPillar::AKRGasPillar()
{
	mBindChaosPhysicsCollisionEvent = true;

	mMesh = CreateDefaultSubobject<UStaticMeshComponent>( TEXT( "Mesh" ) );
	mMesh->SetMobility( EComponentMobility::Static );
	RootComponent = mMesh;
	// The damage component hangs below the overlap sphere, and the sphere and this proxy below the
	// mesh, so all of them follow the root's transform.
	mStaticMeshProxy->SetupAttachment( mMesh );
	mStaticMeshProxy->SetVisibility( false, false );

	mOverlapCollision = CreateDefaultSubobject<USphereComponent>( TEXT( "OverlapBox" ) );
	mOverlapCollision->SetupAttachment( mMesh );
	mDotComponent = CreateDefaultSubobject<UKRDotComponent>( TEXT( "DotComponent" ) );
	mDotComponent->SetupAttachment( mOverlapCollision );
}

void AKRGasPillar::BeginPlay()
{
	UKRBlueprintFunctionLibrary::AddStaticSignificance( this, this );
	if( mStaticMeshProxy )
	{
		// The proxy is not needed once play begins. The pointer is cleared with it so that nothing
		// uses a destroyed component.
		mStaticMeshProxy->DestroyComponent();
		mStaticMeshProxy = nullptr;
	}
	Super::BeginPlay();
	mOverlapCollision->OnComponentBeginOverlap.AddUniqueDynamic( this, &AKRGasPillar::OnBeginOverlap );
	mOverlapCollision->OnComponentEndOverlap.AddUniqueDynamic( this, &AKRGasPillar::OnEndOverlap );
}

void AKRGasPillar::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
	// The world keeps its own reference to an inserted volume, so it must be withdrawn before this
	// actor goes away.
	SetIsPostProcessVolumeInserted( false );
	mOverlapCollision->OnComponentBeginOverlap.RemoveDynamic( this, &AKRGasPillar::OnBeginOverlap );
	mOverlapCollision->OnComponentEndOverlap.RemoveDynamic( this, &AKRGasPillar::OnEndOverlap );
	Super::EndPlay( endPlayReason );
}

// ---------------------------------------------------------------------------------------------------------------------
// The picture of the local player

static bool IsLocalPlayer( const AActor* actor )
{
	// A null actor or one of another class fails the cast and counts as not local.
	const AKRCharacterPlayer* const Player = Cast<AKRCharacterPlayer>( actor );
	return Player && Player->IsLocallyControlled();
}

void AKRGasPillar::OnBeginOverlap( UPrimitiveComponent* overlappedComp, AActor* otherActor, UPrimitiveComponent* otherComp, int32 otherBodyIndex,
	bool fromSweep, const FHitResult& sweepResult )
{
	// A pillar that is no longer intact has no gas, so entering its sphere must not bring the
	// screen effect back.
	if( mDestructibleActorState == EDestructibleActorState::DSS_Intact && IsLocalPlayer( otherActor ) )
	{
		SetIsPostProcessVolumeInserted( true );
	}
}

void AKRGasPillar::OnEndOverlap( UPrimitiveComponent* overlappedComp, AActor* otherActor, UPrimitiveComponent* otherComp, int32 otherBodyIndex )
{
	// The actor that has left does not tell whether the local player is still in the gas: his old body no longer belongs to him after a respawn, and a
	// character may leave with one component and stay with another.
	TArray<AActor*> Characters;
	mOverlapCollision->GetOverlappingActors( Characters, AKRCharacterPlayer::StaticClass() );
	// NoneOf is also true for an empty list, so the volume is removed when the last character
	// leaves.
	if( Algo::NoneOf( Characters, IsLocalPlayer ) )
	{
		SetIsPostProcessVolumeInserted( false );
	}
}

// The flag makes repeated calls harmless. A second character component entering does not insert
// the volume twice, and the calls from EndPlay and RemoveGasComponents do nothing if it is already
// out.
void AKRGasPillar::SetIsPostProcessVolumeInserted( bool isInserted )
{
	if( isInserted && !mIsPostProcessVolumeInserted )
	{
		GetWorld()->InsertPostProcessVolume( this );
	}
	else if( !isInserted && mIsPostProcessVolumeInserted )
	{
		GetWorld()->RemovePostProcessVolume( this );
	}
	mIsPostProcessVolumeInserted = isInserted;
}

// Reports each point as inside, at distance 0. The sphere's overlap events decide where the effect
// applies, by inserting and removing the volume, so no falloff is computed here.
bool AKRGasPillar::EncompassesPoint( FVector point, float sphereRadius, float* out_distanceToPoint )
{
	if( out_distanceToPoint )
	{
		*out_distanceToPoint = 0.f;
	}
	return true;
}

FPostProcessVolumeProperties AKRGasPillar::GetProperties() const { return UKRSharedPostProcessSettings::MakeVolumeProperties( mPostProcessSettings ); }

// ---------------------------------------------------------------------------------------------------------------------
// Significance

void AKRGasPillar::GainedSignificance_Native()
{
	// The flag changes in GainedSignificance_Implementation, so a repeated notice while already
	// significant ends here and does not start the effects twice.
	if( !mIsSignificant )
	{
		IKRSignificanceInterface::GainedSignificance_Native();
	}
}

void AKRGasPillar::LostSignificance_Native()
{
	if( mIsSignificant )
	{
		IKRSignificanceInterface::LostSignificance_Native();
	}
}

void AKRGasPillar::GainedSignificance_Implementation()
{
	mIsSignificant = true;
	// RemoveGasComponents clears this flag, so a late notice cannot restart the effects of a
	// pillar whose gas has ended.
	if( mIsRegisteredForSignificance )
	{
		KRNearbyEffects::Start( *this );
		mDotComponent->SetComponentTickEnabled( true );
		mOverlapCollision->SetComponentTickEnabled( true );
	}
}

void AKRGasPillar::LostSignificance_Implementation()
{
	mIsSignificant = false;
	KRNearbyEffects::Stop( *this );
	mDotComponent->SetComponentTickEnabled( false );
	mOverlapCollision->SetComponentTickEnabled( false );
}

// ---------------------------------------------------------------------------------------------------------------------
// The end of the gas

void AKRGasPillar::OnDestructibleFractured()
{
	Super::OnDestructibleFractured();
	RemoveGasComponents();
	NotifyGasCloudOfRemoval();
}

void AKRGasPillar::OnDesctructibleDestroyed()
{
	RemoveGasComponents();
	NotifyGasCloudOfRemoval();
}

// Ends the gas but leaves the actor and its mesh in place. Both the fracture and the destruction
// path call it; the flags for registration and for the volume keep a second run from undoing them
// twice.
void AKRGasPillar::RemoveGasComponents()
{
	if( mIsRegisteredForSignificance )
	{
		UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
		mIsRegisteredForSignificance = false;
	}
	// Done directly instead of waiting for the player to leave, because overlap events are
	// switched off below.
	SetIsPostProcessVolumeInserted( false );

	mDotComponent->SetComponentTickEnabled( false );
	mDotComponent->Deactivate();
	mOverlapCollision->Deactivate();
	mOverlapCollision->SetComponentTickEnabled( false );
	mOverlapCollision->SetGenerateOverlapEvents( false );

	KRNearbyEffects::Stop( *this );
	// The array is a copy of the component list. Destroying a component changes the actor's own
	// list, which must not happen while walking it. The loop for the sounds relies on the same.
	for( UParticleSystemComponent* const Particles : TInlineComponentArray<UParticleSystemComponent*>( this ) )
	{
		Particles->DestroyComponent();
	}
	for( UAkComponent* const Sound : TInlineComponentArray<UAkComponent*>( this ) )
	{
		Sound->DestroyComponent();
	}
}

void AKRGasPillar::NotifyGasCloudOfRemoval()
{
	// Get does not load anything, so a cloud that is not in memory, or an unset reference, ends in
	// the warning.
	if( AKRGasPillarCloud* const Cloud = Cast<AKRGasPillarCloud>( mNearbyGasCloud.Get() ) )
	{
		Cloud->NotifyGasPillarDestroyed( this );
	}
	else
	{
		UE_LOG( LogGame, Warning, TEXT( "GasPillar Destroyed but failed resolve of NearByGasCloud %s" ), *mNearbyGasCloud.ToString() );
	}
}
