/*
 * Puts what this machine knows of the world into names, amounts and sentences, and finds things by
 * those same names. GetThingName is the hub: the search for the nearest thing, the list of the
 * surroundings and the description of the view all rest on it, so a name from that list also finds
 * its thing. Lists of items, whether from an inventory, a cost or the central storage, end in
 * DescribeAmounts, which merges, sorts and formats them. Nothing is kept between calls, so each
 * answer shows the state of the present frame.
 */
#include "PlayerReports.h"

#include "Buildables/KRBuildable.h"
#include "Character/KRCharacterPlayer.h"
#include "Creature/KRCreature.h"
#include "EngineUtils.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRBuildGunBuild.h"
#include "Equipment/KRBuildGunDismantle.h"
#include "Equipment/KRBuildGunModeDescriptor.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "GameFramework/PlayerState.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRHologram.h"
#include "Hologram/KRHologramBuildModeDescriptor.h"
#include "Inventory/KRCentralStorageSubsystem.h"
#include "Inventory/KRCrate.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "Inventory/KRItemPickup.h"
#include "Pipes/KRFluidBox.h"
#include "Progression/KRRecipe.h"
#include "Resources/KRBuildDescriptor.h"
#include "Resources/KRResourceDescriptor.h"
#include "Resources/KRResourceNode.h"
#include "UObject/UObjectIterator.h"
#include "UObject/UnrealType.h"
#include "WheeledVehicles/KRDriveablePawn.h"
#include "World/KRDropPod.h"
#include "World/KRFallingGiftBundle.h"

namespace
{
	// Gives one entry for each stack, so the same item can occur several times. CountItems and
	// DescribeAmounts add such entries up. Null gives an empty list.
	TArray<FItemAmount> GetAmounts(const UKRInventoryComponent* Inventory)
	{
		TArray<FInventoryStack> Stacks;
		if (Inventory)
		{
			Inventory->GetInventoryStacks(Stacks);
		}
		TArray<FItemAmount> Amounts;
		for (const FInventoryStack& Stack : Stacks)
		{
			Amounts.Emplace(Stack.Item.ItemClass, Stack.NumItems);
		}
		return Amounts;
	}
}

// Rounds to whole units: (99.6, -250.2, 0.4) becomes "100 -250 0".
FString DescribePlace(const FVector& Place)
{
	return FString::Printf(TEXT("%d %d %d"), FMath::RoundToInt32(Place.X), FMath::RoundToInt32(Place.Y), FMath::RoundToInt32(Place.Z));
}

// Tries one class after the other, and the first that fits decides, so the general question for a
// dismantle name comes last. An empty name keeps an actor out of the list of surroundings. Null
// fails every test and ends as an empty name too.
FString GetThingName(AActor* Actor)
{
	if (const AKRCharacterPlayer* const Character = Cast<AKRCharacterPlayer>(Actor))
	{
		return Character->GetPlayerState() ? Character->GetPlayerState()->GetPlayerName() : FString();
	}
	if (const AKRBuildable* const Building = Cast<AKRBuildable>(Actor))
	{
		return Building->mDisplayName.ToString();
	}
	if (const AKRItemPickup* const Pickup = Cast<AKRItemPickup>(Actor))
	{
		// The actor can outlast its being picked up. Without a name it is no longer found or
		// listed.
		return Pickup->IsPickedUp() ? FString() : UKRItemDescriptor::GetItemName(Pickup->GetPickupItems().Item.ItemClass).ToString();
	}
	// The resource is part of the condition, so a node without one goes on to the tests below and
	// is not named after nothing.
	if (const AKRResourceNode* const Node = Cast<AKRResourceNode>(Actor); Node && Node->GetResourceClass())
	{
		return UKRItemDescriptor::GetItemName(Node->GetResourceClass()).ToString() + TEXT(" Node");
	}
	if (const AKRCreature* const Creature = Cast<AKRCreature>(Actor))
	{
		// The game itself never shows the name of a creature.
		FString Name = Creature->IsAliveAndWell() ? Creature->GetClass()->GetName() : FString();
		// "Char_BigBird_C" becomes "BigBird" and then "Big Bird". The empty name of a dead
		// creature passes through unchanged.
		Name.RemoveFromStart(TEXT("Char_"));
		Name.RemoveFromEnd(TEXT("_C"));
		return FName::NameToDisplayString(Name, false);
	}
	if (AKRCrate* const Crate = Cast<AKRCrate>(Actor))
	{
		return Crate->GetActorRepresentationText().ToString();
	}
	if (Actor && Actor->IsA<AKRDropPod>())
	{
		// Only content reads this name, by its property.
		return FindFProperty<FTextProperty>(Actor->GetClass(), TEXT("mDisplayName"))->GetPropertyValue_InContainer(Actor).ToString();
	}
	if (const AKRFallingGiftBundle* const Gift = Cast<AKRFallingGiftBundle>(Actor))
	{
		return IKRUseableInterface::Execute_IsUseable(Gift) ? TEXT("Gift") : TEXT("");
	}
	// An Execute_ call asserts that the object implements the interface, so this test must come
	// first. It asks the class, and therefore also finds an interface that was added in a
	// blueprint, which a C++ cast would miss.
	const bool bCanBeDismantled = Actor && Actor->GetClass()->ImplementsInterface(UKRDismantleInterface::StaticClass());
	return bCanBeDismantled ? IKRDismantleInterface::Execute_GetDismantleDisplayName(Actor, nullptr).ToString() : FString();
}

namespace
{
	/** Returns whether a player cannot see a thing from any side. Such is a pickup over which somebody has built. */
	bool IsOutOfSight(const AActor& Thing)
	{
		if (Thing.IsA<AKRBuildable>())
		{
			// The game also hides a building while it is being built, and while a hologram shows what would replace it. Such a building is solid.
			return Thing.IsHidden() && !Thing.GetActorEnableCollision();
		}
		// Only a visible pickup needs the trace below. For all else that is no building, the
		// hidden flag decides alone.
		if (Thing.IsHidden() || !Thing.IsA<AKRItemPickup>())
		{
			return Thing.IsHidden();
		}
		// The surface on which the pickup lies covers nothing.
		constexpr double Top = 150.0, Bottom = 10.0;
		// For a pickup at height 400 the trace runs from 550 down to 410. It meets a floor that
		// was laid over the pickup, but ends before the ground under it. The pickup itself is
		// ignored.
		const FVector Place = Thing.GetActorLocation();
		FHitResult Hit;
		const FCollisionQueryParams Params(NAME_None, false, &Thing);
		Thing.GetWorld()->LineTraceSingleByChannel(Hit, Place + FVector(0.0, 0.0, Top), Place + FVector(0.0, 0.0, Bottom), ECC_Visibility, Params);
		// Only buildings count as a cover. A hit on a lightweight building can name the subsystem
		// instead of a building, hence the second class.
		const AActor* const Cover = FHologramHelpers::GetHitActor(Hit);
		return Cover && (Cover->IsA<AKRBuildable>() || Cover->IsA<AKRLightweightBuildableSubsystem>());
	}
}

// Tests the distance first, so that names and traces are worked out only for actors that would
// beat the best one so far. With things at 900, 400 and 600 units, in this order, the third is
// dropped by its distance alone. Of two equally near ones the first stays. The comparison of names
// ignores case, and Name must not be empty, since nameless actors would match it.
AActor* FindNearestThing(const AKRCharacterPlayer& Character, const FString& Name)
{
	AActor* Nearest = nullptr;
	for (TActorIterator<AActor> It(Character.GetWorld()); It; ++It)
	{
		const bool bIsNearer = !Nearest || Character.GetDistanceTo(*It) < Character.GetDistanceTo(Nearest);
		if (*It != &Character && bIsNearer && GetThingName(*It) == Name && !IsOutOfSight(**It))
		{
			Nearest = *It;
		}
	}
	return Nearest;
}

AKRHologram* FindHologram(const AKRCharacterPlayer& Character)
{
	const AKRBuildGun* const Gun = Character.GetBuildGun();
	return Gun && Gun->IsInState(EBuildGunState::BGS_BUILD) ? Gun->GetBuildState()->GetHologram() : nullptr;
}

// An equipped gun is what allows its use without a test for null. While he holds it, the usable
// actor is not asked for, even if the gun aims at nothing.
AActor* FindTarget(const AKRCharacterPlayer& Character)
{
	return Character.IsBuildGunEquipped() ? FHologramHelpers::GetHitActor(Character.GetBuildGun()->GetHitResult()) : Character.GetBestUsableActor();
}

// Looks through the classes that are loaded at this moment, so an item whose class is not loaded
// is not found. If several classes share a name, the first one met is returned.
TSubclassOf<UKRItemDescriptor> FindItemClass(const FString& Name)
{
	for (UClass* const Class : TObjectRange<UClass>())
	{
		const bool bIsItem = !Class->IsNative() && Class->IsChildOf<UKRItemDescriptor>() && !Class->IsChildOf<UKRBuildDescriptor>();
		if (bIsItem && UKRItemDescriptor::GetItemName(Class).ToString() == Name)
		{
			return Class;
		}
	}
	return nullptr;
}

// Adds up by the shown name and not by the class: stacks of 100 and 37 give 137. Fluids are
// counted in the inventory's own unit, not in m³.
int32 CountItems(const UKRInventoryComponent& Inventory, const FString& Name)
{
	int32 Count = 0;
	for (const FItemAmount& Each : GetAmounts(&Inventory))
	{
		Count += UKRItemDescriptor::GetItemName(Each.ItemClass).ToString() == Name ? Each.Amount : 0;
	}
	return Count;
}

FString DescribeAmounts(const TArray<FItemAmount>& Amounts)
{
	// The name is the key, so entries that a player cannot tell apart become one: 5 Clay and 3
	// Clay give "8 Clay". The first entry of a name also supplies the class that decides below
	// between solid and fluid.
	TMap<FString, FItemAmount> Sums;
	for (const FItemAmount& Each : Amounts)
	{
		Sums.FindOrAdd(UKRItemDescriptor::GetItemName(Each.ItemClass).ToString(), FItemAmount(Each.ItemClass, 0)).Amount += Each.Amount;
	}
	Sums.KeySort(TLess<FString>());
	TArray<FString> Entries;
	for (const TPair<FString, FItemAmount>& Sum : Sums)
	{
		if (Sum.Value.Amount > 0)
		{
			const EResourceForm Form = UKRItemDescriptor::GetForm(Sum.Value.ItemClass);
			const bool bIsFluid = Form == EResourceForm::RF_LIQUID || Form == EResourceForm::RF_GAS;
			// The division is done in double, so half of ItemsPerVolume reads as 0.5 m³ and is not
			// cut to 0. SanitizeFloat with no minimum of decimals writes 5 and not 5.0.
			const double Number = bIsFluid ? Sum.Value.Amount / double(FFluidBox::ItemsPerVolume) : Sum.Value.Amount;
			Entries.Add(FString::SanitizeFloat(Number, 0) + (bIsFluid ? TEXT(" m³ ") : TEXT(" ")) + Sum.Key);
		}
	}
	return Entries.IsEmpty() ? TEXT("nothing") : FString::Join(Entries, TEXT(", "));
}

FString DescribeInventory(const UKRInventoryComponent* Inventory) { return DescribeAmounts(GetAmounts(Inventory)); }

FString DescribeBelongings(const AKRCharacterPlayer& Character)
{
	TArray<FItemAmount> Worn;
	for (const EEquipmentSlot Slot : { EEquipmentSlot::ES_BACK, EEquipmentSlot::ES_LEGS, EEquipmentSlot::ES_HEAD, EEquipmentSlot::ES_BODY })
	{
		Worn.Append(GetAmounts(Character.GetEquipmentSlot(Slot)));
	}
	// Empty slots for worn things leave the last sentence out, while an empty inventory or empty
	// arms are reported as "nothing".
	return FString::Printf(TEXT("Inventory: %s. Arms: %s."), *DescribeInventory(Character.GetInventory()),
			   *DescribeInventory(Character.GetEquipmentSlot(EEquipmentSlot::ES_ARMS)))
		+ (Worn.IsEmpty() ? FString() : FString::Printf(TEXT(" Worn: %s."), *DescribeAmounts(Worn)));
}

// This text and that of DescribeCentralStorage begin with a space, so that they can follow another
// sentence directly.
FString DescribeUploads(const AKRCharacterPlayer& Character)
{
	if (Character.IsUploadInventoryEmpty())
	{
		return {};
	}
	const TCHAR* const Hindrance = Character.CanUploadItem() ? TEXT("") : TEXT(" The central storage has no room for more of it.");
	return FString::Printf(TEXT(" Waiting for upload: %s.%s"), *DescribeInventory(Character.GetUploadInventory()), Hindrance);
}

FString DescribeCentralStorage(const UWorld& World)
{
	TArray<FItemAmount> Items;
	if (const AKRCentralStorageSubsystem* const Storage = AKRCentralStorageSubsystem::Get(&World))
	{
		Storage->GetAllItemsFromCentralStorage(Items);
		// The check for emptiness below decides whether there is a sentence at all. Entries of
		// zero would let it say that the storage holds nothing.
		Items.RemoveAll([](const FItemAmount& Each) { return Each.Amount <= 0; }); // What was fetched keeps its place.
	}
	return Items.IsEmpty() ? FString() : FString::Printf(TEXT(" The central storage holds %s."), *DescribeAmounts(Items));
}

FString DescribeView(AKRCharacterPlayer& Character)
{
	// Death goes before the vehicle, so a dead player is never said to sit in one.
	const FString State = !Character.IsAliveAndWell() ? FString(TEXT("lies dead"))
		: Character.GetDrivenVehicle()                ? TEXT("sits in ") + GetThingName(Character.GetDrivenVehicle())
													  : FString(TEXT("is"));
	const FString Standpoint = FString::Printf(TEXT("The player %s at %s"), *State, *DescribePlace(Character.GetActorLocation()));
	AActor* const Target = FindTarget(Character);
	if (!Target)
	{
		return Standpoint + TEXT(" and has nothing within reach in view") + (Character.IsBuildGunEquipped() ? TEXT(".") : TEXT(" that he can use now."));
	}
	const FString Name = GetThingName(Target);
	const FVector Point = Character.IsBuildGunEquipped() ? Character.GetBuildGun()->GetPlacementLocation() : Character.GetCachedUseState().UseLocation;
	// A target without a name is shown by its object name, which tells something but cannot be
	// used to find it by GetThingName.
	return FString::Printf(TEXT("%s and looks at %s, at %s."), *Standpoint, Name.IsEmpty() ? *Target->GetName() : *Name, *DescribePlace(Point));
}

FString DescribeSurroundings(const AKRCharacterPlayer& Character)
{
	constexpr double MaxDistance = 5000.0;
	constexpr int32 MaxNames = 10;
	TMap<FString, double> Distances;
	for (TActorIterator<AActor> It(Character.GetWorld()); It; ++It)
	{
		// The distance is tested before the sight and the name, which cost more. The limit of 5000
		// units is 50 metres.
		const double Distance = Character.GetDistanceTo(*It);
		const FString Name = *It != &Character && Distance <= MaxDistance && !IsOutOfSight(**It) ? GetThingName(*It) : FString();
		if (!Name.IsEmpty())
		{
			// Keeps one entry for each name, with the least distance: things of one name at 900,
			// 400 and 600 units leave 400.
			double& Least = Distances.FindOrAdd(Name, Distance);
			Least = FMath::Min(Least, Distance);
		}
	}
	Distances.ValueSort(TLess<double>());
	TArray<FString> Names;
	Distances.GetKeys(Names);
	// The keys come in the sorted order, so this keeps the nearest names. SetNum would fill up a
	// shorter list with empty names, hence the minimum.
	Names.SetNum(FMath::Min(Names.Num(), MaxNames));
	return TEXT("The nearest things: ") + (Names.IsEmpty() ? FString(TEXT("none")) : FString::Join(Names, TEXT(", "))) + TEXT(".");
}

/** Returns the texts of the disqualifiers, each with a space before it. */
static FString DescribeReasons(const TArray<TSubclassOf<UKRConstructDisqualifier>>& Disqualifiers)
{
	FString Text;
	for (const TSubclassOf<UKRConstructDisqualifier>& Each : Disqualifiers)
	{
		Text += TEXT(" ") + UKRConstructDisqualifier::GetDisqualifyingText(Each).ToString();
	}
	return Text;
}

static FString DescribeDismantling(const UKRBuildGunStateDismantle& Dismantler)
{
	// Things that were chosen go before the one that is merely aimed at.
	const bool bHasChosen = Dismantler.GetNumPendingDismantleActors(false) > 0;
	if (!bHasChosen && !Dismantler.GetSelectedActor())
	{
		return TEXT("The player looks at nothing that he can dismantle.");
	}
	const FString Things = bHasChosen ? FString(TEXT("What the player has chosen")) : Dismantler.GetSelectedActorDisplayName().ToString();
	TArray<TSubclassOf<UKRConstructDisqualifier>> Disqualifiers;
	Dismantler.GetDismantleDisqualifiers(Disqualifiers);
	return Things + (Disqualifiers.IsEmpty() ? TEXT(" can be dismantled.") : TEXT(" cannot be dismantled:")) + DescribeReasons(Disqualifiers);
}

FString DescribePlacement(const AKRCharacterPlayer& Character)
{
	const AKRBuildGun* const Gun = Character.GetBuildGun();
	if (Gun && Gun->IsInState(EBuildGunState::BGS_DISMANTLE))
	{
		return DescribeDismantling(*CastChecked<UKRBuildGunStateDismantle>(Gun->GetBuildGunStateFor(EBuildGunState::BGS_DISMANTLE)));
	}
	// A hologram is found only through a gun, so below this check the gun is used without a test
	// for null.
	const AKRHologram* const Hologram = FindHologram(Character);
	if (!Hologram)
	{
		return TEXT("The build gun holds no hologram.");
	}
	const FString Cost = Character.GetInventory()->GetNoBuildCost() ? TEXT("nothing") : DescribeAmounts(Hologram->GetCost(true));
	FString Text = FString::Printf(TEXT("%s at %s, turned by %d degrees, costs %s."), *UKRRecipe::GetRecipeName(Hologram->GetRecipe()).ToString(),
		*DescribePlace(Hologram->GetActorLocation()), FMath::RoundToInt32(Hologram->GetActorRotation().Yaw), *Cost);
	// A mode that the player has chosen stays on for the next building.
	const TSubclassOf<UKRBuildGunModeDescriptor> Mode = Character.GetBuildGun()->GetCurrentBuildGunMode();
	if (Mode && Mode != Hologram->GetDefaultBuildGunMode())
	{
		Text += TEXT(" The mode is ") + UKRBuildGunModeDescriptor::GetDisplayName(Mode).ToString() + TEXT(".");
	}
	Text += Hologram->IsHologramLocked() ? TEXT(" It is locked, and does not follow the view.") : TEXT("");
	Text += Hologram->CanConstruct() ? TEXT(" It can be built.") : TEXT(" It is refused:");

	TArray<TSubclassOf<UKRConstructDisqualifier>> Disqualifiers;
	// The reasons follow in either case, so a disqualifier that is present although the hologram
	// can be built is told as well.
	Hologram->GetConstructDisqualifiers(Disqualifiers);
	return Text + DescribeReasons(Disqualifiers);
}
