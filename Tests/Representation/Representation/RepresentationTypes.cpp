#include "RepresentationTypes.h"

#include "Components/SceneComponent.h"
#include "Net/UnrealNetwork.h"
#include "Representation/KRActorRepresentationManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(RepresentationTypes)

AMapPin::AMapPin()
{
	bReplicates = true;
	bReplicateMovement = true;
	RootComponent = CreateDefaultSubobject<USceneComponent>(TEXT("Root"));
}

void AMapPin::BeginPlay()
{
	Super::BeginPlay();
	AddAsRepresentation();
}

void AMapPin::EndPlay(const EEndPlayReason::Type Reason)
{
	RemoveAsRepresentation();
	Super::EndPlay(Reason);
}

void AMapPin::SetActorCompassViewDistance(ECompassViewDistance NewViewDistance)
{
	ViewDistance = NewViewDistance;
	UpdateRepresentation();
}

void UListRecord::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	DOREPLIFETIME(UListRecord, Values);
}

void URecordListener::Listen(AKRActorRepresentationManager* Manager)
{
	Manager->mOnActorRepresentationAdded.AddDynamic(this, &URecordListener::OnAdded);
	Manager->mOnActorRepresentationRemoved.AddDynamic(this, &URecordListener::OnRemoved);
	Manager->mOnActorRepresentationUpdated.AddDynamic(this, &URecordListener::OnUpdated);
	Manager->mOnActorRepresentationUpdatedCompassShow.AddDynamic(this, &URecordListener::OnCompassShow);
	Manager->mOnActorRepresentationUpdatedMapShow.AddDynamic(this, &URecordListener::OnMapShow);
	Manager->mOnActorRepresentationTypeFilteredOnMap.AddDynamic(this, &URecordListener::OnMapFilter);
	Manager->mOnActorRepresentationTypeFilteredOnCompass.AddDynamic(this, &URecordListener::OnCompassFilter);
}

FString URecordListener::Take()
{
	const FString Result = FString::Join(Events, TEXT(" "));
	Events.Reset();
	return Result;
}
