/*
 * Lets a test decide what an actor answers about its representation, and see what the manager
 * makes of it. AMapPin registers itself in BeginPlay and answers from plain fields.
 * URepresentationListener is bound to a manager by Listen; its handlers then append to one shared
 * list in the order of the broadcasts, and Take hands that list out and clears it.
 */
#pragma once

#include "GameFramework/Actor.h"
#include "Representation/KRActorRepresentation.h"
#include "RepresentationTypes.generated.h"

class AKRActorRepresentationManager;

/** An actor whose answers a test sets. It is relevant only nearby, and has a representation while it plays. */
UCLASS()
class AMapPin : public AActor, public IKRActorRepresentationInterface
{
	GENERATED_BODY()

public:
	AMapPin();

	virtual void BeginPlay() override;
	virtual void EndPlay(const EEndPlayReason::Type Reason) override;

	virtual bool AddAsRepresentation() override { return AddAsRepresentationOfClass(RepresentationClass) != nullptr; }
	virtual bool IsActorStatic() override { return bIsStatic; }
	virtual FText GetActorRepresentationText() override { return FText::FromString(Label); }
	virtual bool GetActorShouldShowInCompass() override { return bInCompass; }
	virtual bool GetActorShouldShowOnMap() override { return bOnMap; }
	virtual ECompassViewDistance GetActorCompassViewDistance() override { return ViewDistance; }
	virtual void SetActorCompassViewDistance(ECompassViewDistance NewViewDistance) override;

	/* BeginPlay passes this on, so a test sets it before spawning finishes. The actor replicates
	   none of these fields itself; a value set on the server stays there unless the representation
	   carries it. */
	UClass* RepresentationClass = nullptr;
	FString Label;
	bool bIsStatic = true;
	bool bInCompass = true;
	bool bOnMap = true;
	/* SetActorCompassViewDistance also updates the representation. A direct write to this or to
	   the other fields does not. */
	ECompassViewDistance ViewDistance = ECompassViewDistance::CVD_Near;
};

/** A representation with a replicated array. */
UCLASS()
class UListRepresentation : public UKRActorRepresentation
{
	GENERATED_BODY()

public:
	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;

	UPROPERTY(Replicated)
	TArray<int32> Values;
};

/** Writes down the events of a manager, a word for each. */
UCLASS()
class URepresentationListener : public UObject
{
	GENERATED_BODY()

public:
	/* The manager must not be null. Bind it once, as AddDynamic does not accept the same object
	   and function twice. The delegates hold the listener weakly, so the test has to keep it
	   alive. */
	void Listen(AKRActorRepresentationManager* Manager);
	/** Returns the events since the last call. */
	FString Take();

private:
	UFUNCTION()
	void OnAdded(UKRActorRepresentation* Representation) { Events.Add(TEXT("added")); }
	UFUNCTION()
	void OnRemoved(UKRActorRepresentation* Representation) { Events.Add(TEXT("removed")); }
	UFUNCTION()
	void OnUpdated(UKRActorRepresentation* Representation) { Events.Add(TEXT("updated")); }
	UFUNCTION()
	void OnCompassShow(UKRActorRepresentation* Representation, bool bShow) { Events.Add(bShow ? TEXT("+compass") : TEXT("-compass")); }
	UFUNCTION()
	void OnMapShow(UKRActorRepresentation* Representation, bool bShow) { Events.Add(bShow ? TEXT("+map") : TEXT("-map")); }
	UFUNCTION()
	void OnMapFilter(ERepresentationType Type, bool bVisible) { Events.Add(bVisible ? TEXT("+mapfilter") : TEXT("-mapfilter")); }
	UFUNCTION()
	void OnCompassFilter(ERepresentationType Type, bool bVisible) { Events.Add(bVisible ? TEXT("+compassfilter") : TEXT("-compassfilter")); }

	TArray<FString> Events;
};
