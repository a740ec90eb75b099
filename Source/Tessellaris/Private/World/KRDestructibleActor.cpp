/*
 * Replaces a mesh with physics pieces when it takes destructive damage, and removes the pieces
 * after a while. The state goes from intact through fracturing to destroyed: TakeDamage starts the
 * fracture and a timer on the authority ends it. SetDestructibleActorState shows a new state
 * locally and replicates it, and clients show it through the same OnRep function. The save
 * functions write the state directly, without showing it.
 */
#include "World/KRDestructibleActor.h"

#include "Components/StaticMeshComponent.h"
#include "DamageTypes/KRDamageType.h"
#include "Engine/DamageEvents.h"
#include "Equipment/KRTimerOrNextTick.h"
#include "GeometryCollection/GeometryCollectionComponent.h"
#include "GeometryCollection/GeometryCollectionObject.h"
#include "Net/UnrealNetwork.h"
#include "PhysicsEngine/RadialForceComponent.h"
#include "World/KRDestructiveProjectile.h"
#include "World/KRFoliageResourceUserData.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDestructibleActor )

AKRDestructibleActor::AKRDestructibleActor()
{
	bReplicates = true;
	NetDormancy = DORM_DormantAll;

	mStaticMeshProxy = CreateDefaultSubobject<UStaticMeshComponent>( TEXT( "StaticMeshProxy" ) );
	RootComponent = mStaticMeshProxy;
}

void AKRDestructibleActor::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRDestructibleActor, mDestructibleActorState );
	// Clients work out the impulse on their own pieces, so they need the force and its location
	// along with the state.
	DOREPLIFETIME( AKRDestructibleActor, mRadialForceDestruction );
	DOREPLIFETIME( AKRDestructibleActor, mDestroyedByForceLocation );
}

void AKRDestructibleActor::BeginPlay()
{
	// This has to come first, because it sets what HasActorBegunPlay tests. Otherwise the call
	// below would return without showing the state.
	Super::BeginPlay();
	OnRep_DestructibleActorState();
}

// ---------------------------------------------------------------------------------------------------------------------
// The state

void AKRDestructibleActor::SetDestructibleActorState( EDestructibleActorState newState )
{
	// Setting the same state again does nothing, so effects and timer are not started twice.
	if( newState != mDestructibleActorState )
	{
		mDestructibleActorState = newState;
		// The engine calls this on clients when the value arrives, but not where the value is set.
		OnRep_DestructibleActorState();
		// The actor is dormant, and this wakes its replication so that the new state is sent.
		ForceNetUpdate();
	}
}

void AKRDestructibleActor::OnRep_DestructibleActorState()
{
	if( !HasActorBegunPlay() )
	{
		return; // BeginPlay shows the state.
	}
	switch( mDestructibleActorState )
	{
	case EDestructibleActorState::DSS_Intact:
		DestroyPieces();
		ShowDestructibleMesh( true );
		break;

	case EDestructibleActorState::DSS_Fracturing:
		// The pieces must exist before OnDestructibleFractured, which pushes them without a null
		// test.
		CreatePieces();
		ShowDestructibleMesh( false );
		PlayDestructEffects();
		OnDestructibleFractured();
		// Clients run no timer. They keep their pieces until the next state is replicated to them.
		if( HasAuthority() )
		{
			KRTimerOrNextTick::Set( mDestructibleRemovalTimerHandle, this, &AKRDestructibleActor::OnFracturingFinished, mDestructibleActorFractureTime );
		}
		break;

	case EDestructibleActorState::DSS_Destroyed:
		DestroyPieces();
		ShowDestructibleMesh( false );
		OnDesctructibleDestroyed();
		break;
	}
}

void AKRDestructibleActor::ShowDestructibleMesh( bool isShown )
{
	if( UStaticMeshComponent* const Mesh = GetDestructibleMesh() )
	{
		// False leaves attached components as they are. The pieces hang on the root and must stay
		// visible when the mesh is hidden.
		Mesh->SetVisibility( isShown, false );
		Mesh->SetCollisionEnabled( isShown ? ECollisionEnabled::QueryAndPhysics : ECollisionEnabled::NoCollision );
	}
}

void AKRDestructibleActor::CreatePieces()
{
	// Pieces that are already there are kept, so a repeated call does not make a second set.
	if( mGeometryCollectionComponent )
	{
		return;
	}
	mGeometryCollectionComponent = NewObject<UGeometryCollectionComponent>( this, NAME_None, RF_Transient );
	mGeometryCollectionComponent->SetRestCollection( mGeometryCollection );
	mGeometryCollectionComponent->SetCollisionObjectType( ECC_Destructible );
	mGeometryCollectionComponent->SetCollisionResponseToChannel( ECC_Pawn, ECR_Ignore );
	mGeometryCollectionComponent->SetCollisionResponseToChannel( ECC_GameTraceChannel1, ECR_Ignore );
	if( mBindChaosPhysicsCollisionEvent )
	{
		mGeometryCollectionComponent->SetNotifyRigidBodyCollision( true );
		mGeometryCollectionComponent->bNotifyCollisions = true;
		mGeometryCollectionComponent->OnChaosPhysicsCollision.AddUniqueDynamic( this, &AKRDestructibleActor::OnChaosPhysicsCollision );
	}
	mGeometryCollectionComponent->SetupAttachment( RootComponent );
	// Registering creates the physics state, so the collection and the collision settings are set
	// before it.
	mGeometryCollectionComponent->RegisterComponent();
}

void AKRDestructibleActor::DestroyPieces()
{
	if( mGeometryCollectionComponent )
	{
		mGeometryCollectionComponent->DestroyComponent();
		mGeometryCollectionComponent = nullptr;
	}
}

void AKRDestructibleActor::OnDestructibleFractured()
{
	constexpr double MinRadius = 500.0;
	const double Distance = FVector::Dist( mDestroyedByForceLocation, GetActorLocation() );
	// The impulse falls off linearly to zero at the radius. Twice the distance puts the actor
	// halfway, where about half the strength is left: a distance of 400 gives a radius of 800,
	// while 100 gives the minimum of 500. The last argument makes it a change of velocity, so
	// heavy and light pieces are pushed alike.
	mGeometryCollectionComponent->AddRadialImpulse( mDestroyedByForceLocation, static_cast<float>( FMath::Max( 2.0 * Distance, MinRadius ) ),
		mRadialForceDestruction * mDestructionImpulseScale, RIF_Linear, true );
}

void AKRDestructibleActor::OnFracturingFinished()
{
	// Content may have restored the actor in the meantime.
	if( HasAuthority() && mDestructibleActorState == EDestructibleActorState::DSS_Fracturing )
	{
		SetDestructibleActorState( EDestructibleActorState::DSS_Destroyed );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The hit

float AKRDestructibleActor::TakeDamage( float damage, const FDamageEvent& damageEvent, AController* instigator, AActor* damageCauser )
{
	constexpr float DefaultForce = 1000.f;
	const UKRDamageType* const DamageType = damageEvent.DamageTypeClass ? Cast<UKRDamageType>( damageEvent.DamageTypeClass.GetDefaultObject() ) : nullptr;
	const bool IsIntact = mDestructibleActorState == EDestructibleActorState::DSS_Intact;
	// An intact actor breaks only from damage types that are marked for it. While it is
	// fracturing, any UKRDamageType gets through: it updates the force data and reaches Super, but
	// does not restart the fracture.
	if( mDestructibleActorState == EDestructibleActorState::DSS_Destroyed || !DamageType || ( IsIntact && !DamageType->mShouldDamageDestructible ) )
	{
		return 0.f;
	}

	// Without a causer the force starts at the actor itself, which gives a distance of 0 and so
	// the minimum radius.
	mDestroyedByForceLocation = damageCauser ? damageCauser->GetActorLocation() : GetActorLocation();
	mDestroyedByActor = damageCauser;
	const AKRDestructiveProjectile* const Projectile = Cast<AKRDestructiveProjectile>( damageCauser );
	const URadialForceComponent* const Force = Projectile ? Projectile->FindComponentByClass<URadialForceComponent>() : nullptr;
	mRadialForceDestruction = Force ? Force->Radius : DefaultForce;
	if( IsIntact )
	{
		// Location and force must be set by now, since this call applies the impulse at once and
		// sends all three values to clients.
		SetDestructibleActorState( EDestructibleActorState::DSS_Fracturing );
	}
	return Super::TakeDamage( damage, damageEvent, instigator, damageCauser );
}

bool AKRDestructibleActor::IsMeshChainSawable( UStaticMesh* mesh ) const
{
	return UKRFoliageResourceUserData::MeshHasIdentifier( mesh, UKRFoliageIdentifier_Chainsawable::StaticClass() );
}

// Appending keeps the entries that the caller has already collected.
void AKRDestructibleActor::GetClearanceData_Implementation( TArray<FKRClearanceData>& out_data ) const { out_data.Append( mClearanceData ); }

// ---------------------------------------------------------------------------------------------------------------------
// Saves

void AKRDestructibleActor::PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	// A fracture in progress is saved as destroyed, since a loaded actor would have no running
	// timer to finish it. The flag remembers this for PostSaveGame. Writing the state directly
	// keeps the pieces in the running game untouched.
	mIsFractureHiddenFromSave = mDestructibleActorState == EDestructibleActorState::DSS_Fracturing;
	if( mIsFractureHiddenFromSave )
	{
		mDestructibleActorState = EDestructibleActorState::DSS_Destroyed;
	}
}

void AKRDestructibleActor::PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	// Without the flag, an actor that was already destroyed before the save would go back to
	// fracturing.
	if( mIsFractureHiddenFromSave )
	{
		mDestructibleActorState = EDestructibleActorState::DSS_Fracturing;
		mIsFractureHiddenFromSave = false;
	}
}

void AKRDestructibleActor::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	// Both signs of a fracture lead to the destroyed state. The flag is then cleared, so that from
	// here on the state alone counts.
	if( mHasBeenFractured || mDestructibleActorState == EDestructibleActorState::DSS_Fracturing )
	{
		mDestructibleActorState = EDestructibleActorState::DSS_Destroyed;
	}
	mHasBeenFractured = false;
}
