#include "Railroad/KRRailroadVehicle.h"

#include "Components/SkeletalMeshComponent.h"
#include "Engine/World.h"
#include "Hologram/KRRailroadVehicleRerailHologram.h"
#include "KRConstants.h"
#include "Railroad/KRRailroadVehicleMovementComponent.h"

void AKRRailroadVehicle::OnRep_IsDerailed() { mIsDerailed ? OnDerail( GetReplicatedMovement().LinearVelocity ) : OnRerail(); }

void AKRRailroadVehicle::OnDerail( const FVector& velocity )
{
	mIsDerailed = true;
	if( UKRRailroadVehicleMovementComponent* const Movement = GetRailroadVehicleMovementComponent() )
	{
		Movement->Velocity = FVector::ZeroVector;
		Movement->SetForwardSpeed( 0.f );
		Movement->UpdateComponentVelocity();
	}
	SetForceRealMode( true );
	SetIsBeyondKnownTracks( false ); // A wreck needs no track.
	EnableDerailPhysics( velocity );
	ReceiveOnDerail();
}

void AKRRailroadVehicle::PostNetReceiveVelocity( const FVector& newVelocity )
{
	Super::PostNetReceiveVelocity( newVelocity );
	if( mIsDerailed )
	{
		// KeepWreckInPlace may have ended the simulation here, and FreezeDerailPhysics that on the server.
		mMesh->SetSimulatePhysics( GetReplicatedMovement().bRepPhysics );
		mMesh->SetAllPhysicsLinearVelocity( newVelocity );
	}
}

void AKRRailroadVehicle::KeepWreckInPlace()
{
	constexpr double MaxError = 10.0;
	const FRepMovement& OnServer = GetReplicatedMovement();
	if( OnServer.bSimulatedPhysicSleep && FVector::Dist( GetActorLocation(), OnServer.Location ) > MaxError )
	{
		mMesh->SetSimulatePhysics( false );
		SetActorLocationAndRotation( OnServer.Location, OnServer.Rotation, false, nullptr, ETeleportType::TeleportPhysics );
	}
}

void AKRRailroadVehicle::OnRerail()
{
	mIsDerailed = false;
	mIsMaxDerailDistanceReached = false;
	SetForceRealMode( false );
	DisableDerailPhysics();
	HideDerailHologram();
	ReceiveOnRerail();
}

void AKRRailroadVehicle::EnableDerailPhysics( const FVector& velocity )
{
	if( HasAuthority() )
	{
		SetReplicateMovement( true ); // The wreck slides from another place on a client whose line was bad just before the accident.
	}
	for( UPrimitiveComponent* const Primitive : TInlineComponentArray<UPrimitiveComponent*>( this ) )
	{
		USkeletalMeshComponent* const Mesh = Cast<USkeletalMeshComponent>( Primitive );
		if( !Mesh && !Primitive->IsPhysicsCollisionEnabled() )
		{
			continue;
		}
		Primitive->SetCollisionProfileName( KRCollisionProfile::DerailedRailroadVehicle );
		Primitive->SetSimulatePhysics( true );
		Primitive->SetAllPhysicsLinearVelocity( velocity ); // A body has a velocity only once it is simulated.
		if( Mesh )
		{
			Mesh->bBlendPhysics = true;
			Mesh->SetAllBodiesPhysicsBlendWeight( 1.f );
		}
	}
}

/** Ends the simulation of everything that EnableDerailPhysics has made a body. */
static void StopDerailPhysics( UPrimitiveComponent& primitive )
{
	primitive.SetSimulatePhysics( false );
	if( USkeletalMeshComponent* const Mesh = Cast<USkeletalMeshComponent>( &primitive ) )
	{
		Mesh->bBlendPhysics = false;
		Mesh->SetAllBodiesPhysicsBlendWeight( 0.f );
	}
}

void AKRRailroadVehicle::DisableDerailPhysics()
{
	if( HasAuthority() )
	{
		SetReplicateMovement( false );
	}
	for( UPrimitiveComponent* const Primitive : TInlineComponentArray<UPrimitiveComponent*>( this ) )
	{
		const bool IsMesh = Primitive->IsA<USkeletalMeshComponent>();
		// A container that was a body is detached. A client may hear first that the train is simulated again, and then the wagon has no collision.
		if( !IsMesh && !Primitive->IsPhysicsCollisionEnabled() && Primitive->GetAttachParent() )
		{
			continue;
		}
		StopDerailPhysics( *Primitive );
		Primitive->SetCollisionProfileName( KRCollisionProfile::RailroadVehicle );
		if( !IsMesh )
		{
			// The content decides where on the wagon a container stands.
			const USceneComponent& Template = *CastChecked<USceneComponent>( Primitive->GetArchetype() );
			Primitive->AttachToComponent( GetRootComponent(), FAttachmentTransformRules::SnapToTargetNotIncludingScale );
			Primitive->SetRelativeLocationAndRotation( Template.GetRelativeLocation(), Template.GetRelativeRotation() );
		}
	}
}

void AKRRailroadVehicle::FreezeDerailPhysics()
{
	for( UPrimitiveComponent* const Primitive : TInlineComponentArray<UPrimitiveComponent*>( this ) )
	{
		if( Primitive->IsA<USkeletalMeshComponent>() || Primitive->IsPhysicsCollisionEnabled() )
		{
			StopDerailPhysics( *Primitive );
		}
	}
}

void AKRRailroadVehicle::ShowDerailHologram()
{
	if( mDerailHologram.IsValid() || !mTrackPosition.IsValid() )
	{
		return;
	}
	FVector Location, Direction;
	mTrackPosition.GetWorldLocationAndDirection( Location, Direction );
	if( AKRRailroadVehicleRerailHologram* const Hologram = GetWorld()->SpawnActor<AKRRailroadVehicleRerailHologram>( Location, Direction.Rotation() ) )
	{
		mDerailHologram = Hologram;
		Hologram->Setup( this, GetDerailHologramMesh() );
	}
}

void AKRRailroadVehicle::HideDerailHologram()
{
	if( AKRRailroadVehicleRerailHologram* const Hologram = mDerailHologram.Get() )
	{
		Hologram->Destroy();
	}
	mDerailHologram = nullptr;
}
