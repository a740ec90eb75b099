/*
 * Switches groups of streaming levels between unloaded, loaded and activated, and carries these
 * states from the server to its clients. An AWorldDataLayers actor in the persistent level owns
 * the instances, and an instance hands its state to its levels as two flags. A change made through
 * the subsystem counts only with authority, which also writes the instance's name into one of two
 * replicated lists; OnRep_DataLayerNames turns the lists back into states. AddLevelToDataLayer has
 * to run first, because it makes the actor and the instances.
 */
#include "Engine/Level.h"
#include "Engine/LevelStreaming.h"
#include "Engine/World.h"
#include "Net/UnrealNetwork.h"
#include "UObject/Package.h"
#include "WorldPartition/DataLayer/DataLayerAsset.h"
#include "WorldPartition/DataLayer/DataLayerManager.h"
#include "WorldPartition/DataLayer/DataLayerSubsystem.h"
#include "WorldPartition/DataLayer/WorldDataLayers.h"

bool UDataLayerAsset::IsPrivate() const { return !GetOuter() || !GetOuter()->IsA<UPackage>(); }

void UDataLayerInstance::SetRuntimeState(EDataLayerRuntimeState NewState)
{
	RuntimeState = NewState;
	// Unloaded clears both flags, Loaded sets only the first, and Activated sets both.
	for (ULevelStreaming* const Level : Levels)
	{
		Level->SetShouldBeLoaded(NewState != EDataLayerRuntimeState::Unloaded);
		Level->SetShouldBeVisible(NewState == EDataLayerRuntimeState::Activated);
	}
}

// ---------------------------------------------------------------------------------------------------------------------

static const FName WorldDataLayersName(TEXT("WorldDataLayers"));

AWorldDataLayers::AWorldDataLayers(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	bReplicates = true;
	// Relevance must not depend on distance, or a far client would miss the lists.
	bAlwaysRelevant = true;
}

void AWorldDataLayers::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	DOREPLIFETIME(AWorldDataLayers, RepActiveDataLayerNames);
	DOREPLIFETIME(AWorldDataLayers, RepLoadedDataLayerNames);
}

AWorldDataLayers* AWorldDataLayers::FindWorldDataLayers(const UWorld* World)
{
	// The lookup relies on the fixed name that AddLevelToDataLayer gives the actor.
	return World && World->PersistentLevel ? FindObjectFast<AWorldDataLayers>(World->PersistentLevel, WorldDataLayersName) : nullptr;
}

void AWorldDataLayers::AddLevelToDataLayer(UWorld& World, const UDataLayerAsset* Asset, ULevelStreaming* Level)
{
	AWorldDataLayers* Layers = FindWorldDataLayers(&World);
	if (!Layers)
	{
		Layers = CastChecked<AWorldDataLayers>(
			World.PersistentLevel->PlaceActor(AWorldDataLayers::StaticClass(), WorldDataLayersName, FTransform::Identity, [](AActor*) {}));
	}
	UDataLayerInstance* Instance = Layers->GetDataLayerInstance(Asset);
	if (!Instance)
	{
		// The server and its clients know an instance by its name, so two assets of the same name must not share one.
		const FName Name(*Asset->GetPathName().Replace(TEXT("/"), TEXT("_")).Replace(TEXT("."), TEXT("_")));
		// An asset /Game/Caves.Caves gives the name _Game_Caves_Caves, since slashes and dots
		// become underscores.
		Instance = NewObject<UDataLayerInstance>(Layers, Name);
		Instance->DataLayerAsset = Asset;
		Layers->DataLayerInstances.Add(Instance);
	}
	Instance->Levels.Add(Level);
	// This also resets the levels added earlier, so levels should be added before states are
	// changed. A layer that is not a runtime layer starts activated, because
	// SetDataLayerRuntimeState refuses to change it later.
	Instance->SetRuntimeState(Asset->IsRuntime() ? EDataLayerRuntimeState::Unloaded : EDataLayerRuntimeState::Activated);
}

UDataLayerInstance* AWorldDataLayers::GetDataLayerInstance(const UDataLayerAsset* InDataLayerAsset) const
{
	const TObjectPtr<UDataLayerInstance>* const Found = DataLayerInstances.FindByPredicate(
		[InDataLayerAsset](const UDataLayerInstance* Instance) { return Instance->GetAsset() == InDataLayerAsset; });
	return Found ? Found->Get() : nullptr;
}

void AWorldDataLayers::SetDataLayerRuntimeState(const UDataLayerInstance* InDataLayerInstance, EDataLayerRuntimeState InState, bool bInIsRecursive)
{
	// The instance is looked up again by its asset, which yields a mutable one that belongs to
	// this actor.
	UDataLayerInstance* const Instance = InDataLayerInstance ? GetDataLayerInstance(InDataLayerInstance->GetAsset()) : nullptr;
	// Clients stop here for want of authority and get their states through OnRep_DataLayerNames
	// instead.
	if (!Instance || !HasAuthority() || !Instance->GetAsset()->IsRuntime() || Instance->GetRuntimeState() == InState)
	{
		return;
	}
	Instance->SetRuntimeState(InState);

	const auto ListName = [Instance](TArray<FName>& Names, bool bIsListed)
	{
		// Removing first keeps a name from being listed twice. On a change from Loaded to
		// Activated, the name leaves the loaded list and enters the active one; for Unloaded it is
		// in neither.
		Names.Remove(Instance->GetDataLayerFName());
		if (bIsListed)
		{
			Names.Add(Instance->GetDataLayerFName());
		}
	};
	ListName(RepActiveDataLayerNames, InState == EDataLayerRuntimeState::Activated);
	ListName(RepLoadedDataLayerNames, InState == EDataLayerRuntimeState::Loaded);
}

void AWorldDataLayers::OnRep_DataLayerNames()
{
	for (UDataLayerInstance* const Instance : DataLayerInstances)
	{
		// Other layers are never listed, so without this test they would be unloaded.
		if (Instance->GetAsset()->IsRuntime())
		{
			const FName Name = Instance->GetDataLayerFName();
			// The active list is asked first, so it wins if a name is in both.
			Instance->SetRuntimeState(RepActiveDataLayerNames.Contains(Name) ? EDataLayerRuntimeState::Activated
					: RepLoadedDataLayerNames.Contains(Name)                 ? EDataLayerRuntimeState::Loaded
																			 : EDataLayerRuntimeState::Unloaded);
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------

UDataLayerManager* UDataLayerManager::FindManager(const UWorld* World)
{
	const UDataLayerSubsystem* const Subsystem = World ? World->GetSubsystem<UDataLayerSubsystem>() : nullptr;
	return Subsystem ? Subsystem->Manager.Get() : nullptr;
}

const UDataLayerInstance* UDataLayerManager::GetDataLayerInstanceFromAsset(const UDataLayerAsset* InDataLayerAsset) const
{
	const AWorldDataLayers* const Layers = GetWorldDataLayers();
	return Layers ? Layers->GetDataLayerInstance(InDataLayerAsset) : nullptr;
}

void UDataLayerSubsystem::Initialize(FSubsystemCollectionBase& Collection)
{
	Super::Initialize(Collection);
	Manager = NewObject<UDataLayerManager>(this);
}

void UDataLayerSubsystem::SetDataLayerRuntimeState(const UDataLayerInstance* InDataLayerInstance, EDataLayerRuntimeState InState, bool bInIsRecursive)
{
	if (AWorldDataLayers* const Layers = AWorldDataLayers::FindWorldDataLayers(GetWorld()))
	{
		Layers->SetDataLayerRuntimeState(InDataLayerInstance, InState, bInIsRecursive);
	}
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(DataLayerAsset)
#include UE_INLINE_GENERATED_CPP_BY_NAME(DataLayerInstance)
#include UE_INLINE_GENERATED_CPP_BY_NAME(DataLayerManager)
#include UE_INLINE_GENERATED_CPP_BY_NAME(DataLayerSubsystem)
#include UE_INLINE_GENERATED_CPP_BY_NAME(WorldDataLayers)
