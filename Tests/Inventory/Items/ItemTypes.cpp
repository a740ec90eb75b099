/*
 * Gives the test inventory, box, machine and listener their behaviour. The box and the machine
 * each replicate a property replicator as a push-based property, and it relies on the actor to say
 * which connection may receive what. When that answer changes, the replicator's cache has to be
 * invalidated, as SetGuests does. The listener hooks four inventory delegates and turns each call
 * into a short text that can be compared.
 */
#include "ItemTypes.h"

#include "LanternState.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(ItemTypes)

void UTestInventory::OnItemsAdded(int32 Index, int32 Num, UKRInventoryComponent* Source)
{
	Super::OnItemsAdded(Index, Num, Source);
	// The base class handles the addition first, while the items are still in their slots;
	// emptying earlier would leave it nothing to handle.
	if (bDevours)
	{
		Empty();
	}
}

static FDoRepLifetimeParams Pushed()
{
	// With the push model on, the engine compares such a property only after it has been marked
	// dirty.
	FDoRepLifetimeParams Params;
	Params.bIsPushBased = true;
	return Params;
}

ATestBox::ATestBox()
{
	bReplicates = true;
	bAlwaysRelevant = true;
	Inventory = CreateDefaultSubobject<UTestInventory>(TEXT("Inventory"));
}

void ATestBox::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	DOREPLIFETIME_WITH_PARAMS(ATestBox, mPropertyReplicator, Pushed());
}

void ATestBox::SetGuests(const TArray<UNetConnection*>& InGuests)
{
	Guests = InGuests;
	// Who may look in depends on Guests, so answers cached for the old list must go.
	mPropertyReplicator.InvalidateRelevantPropertiesCache();
}

void UItemListener::ListenTo(UKRInventoryComponent* Inventory)
{
	// Dynamic delegates find their handler by name, so the four handlers have to stay UFUNCTIONs.
	Inventory->OnItemAddedDelegate.AddDynamic(this, &UItemListener::Added);
	Inventory->OnItemRemovedDelegate.AddDynamic(this, &UItemListener::Removed);
	Inventory->ResizeInventoryDelegate.AddDynamic(this, &UItemListener::Resized);
	Inventory->OnSlotUpdatedDelegate.AddDynamic(this, &UItemListener::Updated);
}

void UItemListener::Added(TSubclassOf<UKRItemDescriptor> ItemClass, int32 Num, UKRInventoryComponent* Source)
{
	Events.Add(FString::Printf(TEXT("+%d %s"), Num, *UKRItemDescriptor::GetItemName(ItemClass).ToString()));
}

void UItemListener::Removed(TSubclassOf<UKRItemDescriptor> ItemClass, int32 Num, UKRInventoryComponent* Target)
{
	Events.Add(FString::Printf(TEXT("-%d %s"), Num, *UKRItemDescriptor::GetItemName(ItemClass).ToString()));
}

void UItemListener::Resized(int32 OldSize, int32 NewSize) { Events.Add(FString::Printf(TEXT("%d>%d"), OldSize, NewSize)); }

void UItemListener::Updated(int32 Index) { Events.Add(FString::Printf(TEXT("#%d"), Index)); }

ATestMachine::ATestMachine()
{
	bReplicates = true;
	bAlwaysRelevant = true;
}

void ATestMachine::GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const
{
	Super::GetLifetimeReplicatedProps(OutLifetimeProps);
	DOREPLIFETIME_WITH_PARAMS(ATestMachine, mPropertyReplicator, Pushed());
}

void ATestMachine::GetConditionalReplicatedProps(TArray<FKRCondReplicatedProperty>& OutProps) const
{
	// Properties and notifies are given as text, so renaming a member without changing it here
	// still compiles.
	OutProps.Emplace(StaticClass(), TEXT("Speed"), TEXT("OnRep_Speed"));
	for (const TCHAR* Name : { TEXT("Place"), TEXT("Text"), TEXT("Pair"), TEXT("Numbers"), TEXT("Pairs"), TEXT("Names"), TEXT("Fast") })
	{
		OutProps.Emplace(StaticClass(), Name);
	}
	OutProps.Emplace(StaticClass(), TEXT("Friend"), TEXT("OnRep_Friend"));
	OutProps.Emplace(StaticClass(), TEXT("Secret"));
}

bool ATestMachine::IsPropertyRelevantForConnection(UNetConnection* Connection, const FProperty* Property) const
{
	// False only for Secret while the machine is closed; a null property counts as relevant.
	return bIsOpen || !Property || Property->GetFName() != TEXT("Secret");
}

FKRDynamicStruct ATestLegacyState::ConvertToItemState(TSubclassOf<UKRItemDescriptor> ItemClass) const { return FLanternState{ 0.25f }; }

UTestPoleItem::UTestPoleItem()
{
	// Gives three entries of ascending height, whose other fields keep their defaults.
	for (const float Height : { 100.f, 200.f, 300.f })
	{
		mHeightMeshes.AddDefaulted_GetRef().Height = Height;
	}
}
