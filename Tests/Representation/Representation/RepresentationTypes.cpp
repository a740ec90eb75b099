/*
 * Registers a test actor as a representation for as long as it plays, replicates a test array, and
 * turns the broadcasts of a manager into one line of words.
 */
#include "RepresentationTypes.h"

#include "Components/SceneComponent.h"
#include "Net/UnrealNetwork.h"
#include "Representation/KRActorRepresentationManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(RepresentationTypes)

AMapPin::AMapPin()
{
	bReplicates = true;
	bReplicateMovement = true;
	// Without a root component the actor would have no location to replicate.
	RootComponent = CreateDefaultSubobject<USceneComponent>(TEXT("Root"));
}

void AMapPin::BeginPlay()
{
	Super::BeginPlay();
	AddAsRepresentation();
}

void AMapPin::EndPlay(const EEndPlayReason::Type Reason)
{
	// Before Super, the reverse of BeginPlay, so the actor still counts as playing when its
	// representation goes.
	RemoveAsRepresentation();
	Super::EndPlay(Reason);
}

void AMapPin::SetActorCompassViewDistance(ECompassViewDistance NewViewDistance)
{
	ViewDistance = NewViewDistance;
	UpdateRepresentation();
}

void UListRepresentation::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	// The Replicated mark on the property is not enough: it is sent only if it is also registered
	// here.
	DOREPLIFETIME(UListRepresentation, Values);
}

void URepresentationListener::Listen(AKRActorRepresentationManager* Manager)
{
	Manager->mOnActorRepresentationAdded.AddDynamic(this, &URepresentationListener::OnAdded);
	Manager->mOnActorRepresentationRemoved.AddDynamic(this, &URepresentationListener::OnRemoved);
	Manager->mOnActorRepresentationUpdated.AddDynamic(this, &URepresentationListener::OnUpdated);
	Manager->mOnActorRepresentationUpdatedCompassShow.AddDynamic(this, &URepresentationListener::OnCompassShow);
	Manager->mOnActorRepresentationUpdatedMapShow.AddDynamic(this, &URepresentationListener::OnMapShow);
	Manager->mOnActorRepresentationTypeFilteredOnMap.AddDynamic(this, &URepresentationListener::OnMapFilter);
	Manager->mOnActorRepresentationTypeFilteredOnCompass.AddDynamic(this, &URepresentationListener::OnCompassFilter);
}

FString URepresentationListener::Take()
{
	// Joined before the reset clears the list. Two events give "added +map", none give an empty
	// string.
	const FString Result = FString::Join(Events, TEXT(" "));
	Events.Reset();
	return Result;
}
