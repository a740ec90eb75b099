/*
 * Builds a bare, playable world for collision tests and logs the overlap, hit and volume events
 * that happen in it. A test creates the world on its stack, spawns actors and adds components,
 * then attaches the recorder to the components it wants to hear from. Engine events then land in
 * one shared list of strings in the order they fire, so a test compares both content and sequence.
 * The destructor tears the world down, so pointers to its actors and components must not outlive
 * the world object.
 */
#pragma once

#include "Components/BoxComponent.h"
#include "Components/CapsuleComponent.h"
#include "Components/SphereComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"
#include "GameFramework/PhysicsVolume.h"
#include "GameFramework/WorldSettings.h"
#include "SpaceWorld.generated.h"

/** Writes down what its actor and components are told. */
UCLASS()
class AOverlapRecorder : public AActor
{
	GENERATED_BODY()

public:
	TArray<FString> Events;
	/** Called with the end of each overlap of a component. */
	TFunction<void(UPrimitiveComponent*)> InEnd;

	/* Overlaps that began before this call leave no component entry, so call it before the move
	   under test. */
	void Watch(UPrimitiveComponent* Component)
	{
		Component->OnComponentBeginOverlap.AddDynamic(this, &AOverlapRecorder::OnBegin);
		Component->OnComponentEndOverlap.AddDynamic(this, &AOverlapRecorder::OnEnd);
		Component->OnComponentHit.AddDynamic(this, &AOverlapRecorder::OnHit);
	}
	virtual void NotifyActorBeginOverlap(AActor* OtherActor) override { Events.Add(TEXT("actor+") + OtherActor->GetName()); }
	virtual void NotifyActorEndOverlap(AActor* OtherActor) override { Events.Add(TEXT("actor-") + OtherActor->GetName()); }

	UFUNCTION()
	void OnBegin(UPrimitiveComponent* OverlappedComponent, AActor* OtherActor, UPrimitiveComponent* OtherComp, int32 OtherBodyIndex, bool bFromSweep,
		const FHitResult& SweepResult)
	{
		Events.Add(TEXT("+") + OtherComp->GetName());
	}

	UFUNCTION()
	void OnEnd(UPrimitiveComponent* OverlappedComponent, AActor* OtherActor, UPrimitiveComponent* OtherComp, int32 OtherBodyIndex)
	{
		Events.Add(TEXT("-") + OtherComp->GetName());
		/* The entry is written first, so the log stays complete even if the callback destroys the
		   component. */
		if (InEnd)
		{
			InEnd(OverlappedComponent);
		}
	}

	UFUNCTION()
	void OnVolume(APhysicsVolume* NewVolume) { Events.Add(TEXT("in ") + NewVolume->GetName()); }

	UFUNCTION()
	void OnHit(UPrimitiveComponent* HitComponent, AActor* OtherActor, UPrimitiveComponent* OtherComp, FVector NormalImpulse, const FHitResult& Hit)
	{
		Events.Add(TEXT("hit ") + OtherComp->GetName());
	}
};

/** A world in play without a game in it. */
struct FSpaceWorld
{
	UWorld* World;

	FSpaceWorld()
	{
		World = UWorld::CreateWorld(EWorldType::Game, false);
		World->InitializeActorsForPlay(FURL());
		/* With no game mode to start play, the world settings are told directly. */
		World->GetWorldSettings()->NotifyBeginPlay();
	}
	~FSpaceWorld() { World->DestroyWorld(false); }
	UWorld* operator->() const { return World; }

	template<class T = AActor> T* Spawn(const TCHAR* Name)
	{
		FActorSpawnParameters Parameters;
		Parameters.Name = Name;
		/* Tests place things inside one another on purpose, so a blocked spot must not cancel the
		   spawn. */
		Parameters.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AlwaysSpawn;
		return World->SpawnActor<T>(Parameters);
	}
	/** The first component of an actor becomes its root. */
	template<class T> T* Add(AActor* Actor, const TCHAR* Name, FName Profile, const FVector& Location, TFunctionRef<void(T*)> Prepare = [](T*) {})
	{
		T* Component = NewObject<T>(Actor, Name);
		Component->SetMobility(EComponentMobility::Movable);
		Component->SetCollisionProfileName(Profile);
		/* Shape, mesh and profile are set before registration, so the component enters the world
		   in its final form. */
		Prepare(Component);
		if (Actor->GetRootComponent())
		{
			Component->SetupAttachment(Actor->GetRootComponent());
			Component->SetRelativeLocation(Location);
		}
		else
		{
			Actor->SetRootComponent(Component);
			Component->SetWorldLocation(Location);
		}
		Component->RegisterComponent();
		return Component;
	}
	/** A cube with two metres to a side, on an actor of its own. */
	UBoxComponent* Cube(const TCHAR* Name, FName Profile, const FVector& Location)
	{
		/* The extent is half a side: 100 gives a cube from -100 to 100. Tests find the actor later
		   by the "_Actor" suffix. */
		return Add<UBoxComponent>(
			Spawn(*(FString(Name) + TEXT("_Actor"))), Name, Profile, Location, [](UBoxComponent* Box) { Box->InitBoxExtent(FVector(100)); });
	}
};
