/*
 * Adds destruction to a projectile's explosion: what the destruction sphere reaches is gathered
 * first and dealt with afterwards. One overlap query fills a list of actors and a list of foliage
 * components, and each list is then worked off and emptied by its own handler if the matching flag
 * is set. The side with authority destroys actors and removes foliage, while other sides only hide
 * the actors and show effects. Foliage effects of all components are pooled before any is spawned,
 * so that one limit holds for the whole detonation.
 */
#include "World/KRDestructiveProjectile.h"

#include "Algo/AnyOf.h"
#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Components/SphereComponent.h"
#include "Engine/OverlapResult.h"
#include "Engine/StaticMesh.h"
#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "InstancedFoliageActor.h"
#include "Kismet/GameplayStatics.h"
#include "World/KRExplosiveDestroyableInterface.h"
#include "World/KRFoliageRemovalSubsystem.h"
#include "World/KRFoliageResourceUserData.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDestructiveProjectile )

/** Returns whether an explosion removes foliage with this mesh. */
static bool IsRemovedByExplosions( const UStaticMesh* mesh )
{
	// One match is enough, so a mesh that is marked only as pickupable is removed as well.
	const TSubclassOf<UKRFoliageIdentifier> Identifiers[] = { UKRFoliageIdentifier_VehicleDestroyable::StaticClass(),
		UKRFoliageIdentifier_ExplosiveDestroyable::StaticClass(), UKRFoliageIdentifier_Pickupable::StaticClass(),
		UKRFoliageIdentifier_Chainsawable::StaticClass() };
	return Algo::AnyOf(
		Identifiers, [ mesh ]( TSubclassOf<UKRFoliageIdentifier> identifier ) { return UKRFoliageResourceUserData::MeshHasIdentifier( mesh, identifier ); } );
}

AKRDestructiveProjectile::AKRDestructiveProjectile()
{
	mDestructionCollisionComp = CreateDefaultSubobject<USphereComponent>( TEXT( "DestructionSphere" ) );
	mDestructionCollisionComp->SetupAttachment( RootComponent );
	// 500 Unreal units are 5 m. The queries use the scaled radius, so a component scale of 2 makes
	// it 10 m.
	mDestructionCollisionComp->InitSphereRadius( 500.f );
	mDestructionCollisionComp->SetCollisionProfileName( TEXT( "ExplosiveDestructionCollision" ) );
	mDestructionCollisionComp->SetGenerateOverlapEvents( true );
}

void AKRDestructiveProjectile::OnExplode_Implementation()
{
	Super::OnExplode_Implementation();
	// Has to run before the handlers, which work only on the lists that are filled here.
	PopulateDestructionContainers();
	if( mDestroysRelevantActors )
	{
		HandleActorDestruction();
	}
	if( mDestroysFoliage )
	{
		HandleFoliageDestruction();
	}
}

void AKRDestructiveProjectile::PopulateDestructionContainers()
{
	// The sphere's own list of overlaps leaves out foliage, which is too numerous to generate overlap events.
	TArray<FOverlapResult> Overlaps;
	FCollisionQueryParams Params( SCENE_QUERY_STAT( DestructionSphere ), false, this );
	GetWorld()->OverlapMultiByProfile( Overlaps, mDestructionCollisionComp->GetComponentLocation(), FQuat::Identity,
		mDestructionCollisionComp->GetCollisionProfileName(), FCollisionShape::MakeSphere( mDestructionCollisionComp->GetScaledSphereRadius() ), Params );
	for( const FOverlapResult& Overlap : Overlaps )
	{
		AActor* const Actor = Overlap.GetActor();
		if( mDestroysRelevantActors && Actor && Actor->GetClass()->ImplementsInterface( UKRExplosiveDestroyableInterface::StaticClass() ) )
		{
			// An actor can be reported once for each of its overlapping components. Without
			// AddUnique, a client would notify it and play its effect several times.
			mDestructionActors.AddUnique( Actor );
		}
		UHierarchicalInstancedStaticMeshComponent* const Foliage = Cast<UHierarchicalInstancedStaticMeshComponent>( Overlap.GetComponent() );
		if( mDestroysFoliage && Foliage )
		{
			// The component is needed once, however many of its instances were hit, because
			// DestroyFoliageOf looks up the instances itself.
			mDestructionFoliageComponents.AddUnique( Foliage );
		}
	}
}

void AKRDestructiveProjectile::HandleActorDestruction()
{
	// The list is taken out, because the content that hears of the explosion may set off the projectile once more.
	const TArray<AActor*> Actors = MoveTemp( mDestructionActors );
	mDestructionActors.Empty();
	for( AActor* const Actor : Actors )
	{
		// An actor may have taken others down with it.
		if( !IsValid( Actor ) )
		{
			continue;
		}
		// The actor learns the cause and the place of the explosion before it is asked for its
		// effect and notified, so both can depend on them.
		IKRExplosiveDestroyableInterface::Execute_SetDestructionInfo( Actor, this, GetActorLocation() );
		if( UParticleSystem* const Effect = IKRExplosiveDestroyableInterface::Execute_GetExplosiveDestroyEffect( Actor ) )
		{
			UGameplayStatics::SpawnEmitterAtLocation( this, Effect, Actor->GetActorLocation() );
		}
		IKRExplosiveDestroyableInterface::Execute_NotifyExploded( Actor );
		if( HasAuthority() )
		{
			Actor->Destroy( false, false );
		}
		else
		{
			// Without authority the actor is not destroyed but disappears from view at once.
			Actor->SetActorHiddenInGame( true );
		}
	}
}

void AKRDestructiveProjectile::HandleFoliageDestruction()
{
	// DestroyFoliageOf uses the subsystem without a null check of its own and relies on this test.
	if( AKRFoliageRemovalSubsystem::Get( GetWorld() ) )
	{
		TArray<FFoliageEffect> Effects;
		for( UHierarchicalInstancedStaticMeshComponent* const Component : mDestructionFoliageComponents )
		{
			if( IsValid( Component ) && Component->GetStaticMesh() && IsRemovedByExplosions( Component->GetStaticMesh() ) )
			{
				DestroyFoliageOf( *Component, Effects );
			}
		}
		SpawnFoliageEffects( Effects );
	}
	// Emptied even if there is no subsystem, so that a later explosion does not start with old
	// components.
	mDestructionFoliageComponents.Empty();
}

void AKRDestructiveProjectile::DestroyFoliageOf( UHierarchicalInstancedStaticMeshComponent& component, TArray<FFoliageEffect>& out_effects )
{
	const TArray<int32> Instances = component.GetInstancesOverlappingSphere(
		mDestructionCollisionComp->GetComponentLocation(), mDestructionCollisionComp->GetScaledSphereRadius() );
	if( Instances.IsEmpty() )
	{
		return;
	}
	TArray<FTransform> RemovedTransforms;
	if( !HasAuthority() )
	{
		// Without authority no instance is removed. The transforms are read in world space just to
		// place the effects.
		for( const int32 Instance : Instances )
		{
			FTransform Transform;
			if( component.GetInstanceTransform( Instance, Transform, true ) )
			{
				RemovedTransforms.Add( Transform );
			}
		}
	}
	else if( component.GetOuter()->IsA<AInstancedFoliageActor>() )
	{
		// Null if the instigator is not controlled by a player. Components outside a foliage actor
		// never get here and keep their instances, without any effect.
		APlayerController* const Player = Cast<APlayerController>( GetInstigatorController() );
		AKRFoliageRemovalSubsystem::Get( GetWorld() )->RemoveFoliageInstances( Player, &component, Instances, &RemovedTransforms );
	}

	const UKRFoliageResourceUserData* const Data = UKRFoliageResourceUserData::Find( component.GetStaticMesh() );
	if( UParticleSystem* const Effect = Data ? Data->GetExplosionDestroyedEffect() : nullptr )
	{
		for( const FTransform& Transform : RemovedTransforms )
		{
			out_effects.Add( { Transform.GetLocation(), Effect, Data->mFXPriority } );
		}
	}
}

void AKRDestructiveProjectile::SpawnFoliageEffects( TArray<FFoliageEffect>& effects )
{
	// Highest priority first, so the limit cuts off the least important effects: with 12 effects
	// and a limit of 10, the last two in this order are dropped.
	effects.Sort( []( const FFoliageEffect& a, const FFoliageEffect& b ) { return a.Priority > b.Priority; } );
	for( int32 Index = 0; Index < FMath::Min( effects.Num(), mMaxParticleSpawnsPerDetonation ); ++Index )
	{
		UGameplayStatics::SpawnEmitterAtLocation( this, effects[ Index ].Effect, effects[ Index ].Location );
	}
}
