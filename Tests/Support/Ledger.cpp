/*
 * Checks that the items of a world add up. Open fills the resource nodes, lets a book follow the
 * world and takes a first count. From then on the book notes what is made, used, burnt and ground,
 * which it learns from inventory delegates, from a look at certain actors after each frame, and
 * from the log. Balances counts again and expects the accounts to explain every difference. A page
 * actor carries the accounts through a save, and Continue takes them up again in the reopened
 * world.
 */
#include "Ledger.h"

#include "Buildables/KRBuildableCalendar.h"
#include "Buildables/KRBuildableCheatFluidSpawner.h"
#include "Buildables/KRBuildableDroneStation.h"
#include "Buildables/KRBuildableGeneratorFuel.h"
#include "Buildables/KRBuildableManufacturer.h"
#include "Buildables/KRBuildablePortal.h"
#include "Buildables/KRBuildableResourceExtractor.h"
#include "Buildables/KRBuildableResourceSinkShop.h"
#include "Buildables/KRRestroom.h"
#include "Buildings.h"
#include "Character/KRCharacterPlayer.h"
#include "Containers/StringConv.h"
#include "Creature/KRCreature.h"
#include "EngineUtils.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "Inventory/KRCentralStorageSubsystem.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRItemPickup.h"
#include "Inventory/KRWorkBench.h"
#include "KRLogCategories.h"
#include "Misc/OutputDevice.h"
#include "Misc/OutputDeviceRedirector.h"
#include "Pipes/KRFluidBox.h"
#include "Pipes/KRFluidIntegrantInterface.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRGamePhaseManager.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRResearchManager.h"
#include "Progression/KRResourceSinkSettings.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRStartingPod.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "Resources/KRResourceDescriptor.h"
#include "Resources/KRResourceNode.h"
#include "SetValue.h"
#include "UObject/UObjectIterator.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "World/KRDropPod.h"
#include "World/KRFallingGiftBundle.h"

#include <mutex>

namespace
{
	/** The stock of a node when the ledger is opened. */
	constexpr int32 NumInFullNode = 1'000'000;

	// The name is the key of all counts and accounts, because the log gives the items of the
	// grinders by name alone. Two items with the same name would share one entry.
	FString GetName(TSubclassOf<UKRItemDescriptor> Item) { return UKRItemDescriptor::GetItemName(Item).ToString(); }
	// Whatever is not solid counts as a fluid here, gases included.
	bool IsFluid(TSubclassOf<UKRItemDescriptor> Item) { return UKRItemDescriptor::GetForm(Item) != EResourceForm::RF_SOLID; }

	/** Coupons are the grinders' money, and come out of points. */
	bool IsCounted(TSubclassOf<UKRItemDescriptor> Item) { return Item && Item != UKRResourceSinkSettings::GetCouponClass(); }

	// Leaves out zeros, so that an item gets no entry just because an empty stack of it was seen.
	void Add(FItemCounts& Counts, TSubclassOf<UKRItemDescriptor> Item, double Num)
	{
		if (IsCounted(Item) && Num != 0.0)
		{
			Counts[TCHAR_TO_UTF8(*GetName(Item))] += Num;
		}
	}

	// A null item must not be asked for its form. It goes on to the solids, where IsCounted drops
	// it.
	void Add(FStock& Stock, TSubclassOf<UKRItemDescriptor> Item, double Num) { Add(Item && IsFluid(Item) ? Stock.Fluids : Stock.Held, Item, Num); }

	void Add(FStock& Stock, const TArray<FItemAmount>& Amounts)
	{
		for (const FItemAmount& Each : Amounts)
		{
			Add(Stock, Each.ItemClass, Each.Amount);
		}
	}

	void Add(FStock& Stock, const TArray<FInventoryStack>& Stacks)
	{
		for (const FInventoryStack& Each : Stacks)
		{
			Add(Stock, Each.Item.ItemClass, Each.NumItems);
		}
	}

	// The sign says on which side the account stands: 5 items made, added with -1, lower the count
	// by 5. The account was filtered when it was written, so coupons are not tested for again.
	void Add(FItemCounts& Counts, const TMap<FString, int64>& Account, int32 Sign)
	{
		for (const TPair<FString, int64>& Each : Account)
		{
			Counts[TCHAR_TO_UTF8(*Each.Key)] += double(Sign * Each.Value);
		}
	}

	// Counts the content of a fluid box once, however many pipe connections it has: the first
	// connection that knows its fluid names it, and the search ends there. If none knows a fluid,
	// nothing is counted. The object may be an actor or one of its components, and objects without
	// a fluid box are passed over.
	void AddFluid(FStock& Stock, UObject* Object)
	{
		if (IKRFluidIntegrantInterface* const Integrant = Cast<IKRFluidIntegrantInterface>(Object); Integrant && Integrant->GetFluidBox())
		{
			for (const UKRPipeConnectionComponent* const Connection : Integrant->GetPipeConnections())
			{
				if (Connection->GetFluidDescriptor())
				{
					Add(Stock, Connection->GetFluidDescriptor(), Integrant->GetFluidBox()->Content * FFluidBox::ItemsPerVolume);
					return;
				}
			}
		}
	}

	void AddContents(FStock& Stock, AActor& Actor)
	{
		if (Actor.IsA<AKRBuildableCalendar>())
		{
			return; // The game fills it as it likes. What a player takes out counts as made.
		}
		TArray<FInventoryStack> Stacks;
		const AKRBuildable* const Building = Cast<AKRBuildable>(&Actor);
		if (Building)
		{
			Building->GetDismantleInventoryReturns(Stacks); // A belt has no inventory, and a sorter holds on to what has left it.
		}
		AddFluid(Stock, &Actor);
		for (UActorComponent* const Component : Actor.GetComponents())
		{
			AddFluid(Stock, Component);
			if (const UKRInventoryComponent* const Inventory = Cast<UKRInventoryComponent>(Component))
			{
				TArray<FInventoryStack> Contents;
				Inventory->GetInventoryStacks(Contents);
				// The solids of a building have come from its dismantle returns already, so only
				// the fluids are taken from its inventories, or the solids would count twice. Any
				// other actor, such as a player, gives all that its inventories hold.
				Stacks.Append(Contents.FilterByPredicate([&](const FInventoryStack& Each) { return !Building || IsFluid(Each.Item.ItemClass); }));
			}
		}
		if (const AKRItemPickup* const Pickup = Cast<AKRItemPickup>(&Actor))
		{
			Stacks.Add(Pickup->GetPickupItems());
		}
		else if (Actor.IsA<AKRStartingPod>())
		{
			IKRDismantleInterface::Execute_GetDismantleRefund(&Actor, Stacks, false);
		}
		Add(Stock, Stacks);
	}

	// What has been built still counts as the items that it cost, so building and dismantling
	// leave the totals as they are. The cost of paint and other customization is added in the same
	// way.
	void AddBuildingCosts(FStock& Stock, UWorld* World)
	{
		TArray<FItemAmount> Costs;
		for (AKRBuildable* const Building : TActorRange<AKRBuildable>(World))
		{
			// A dismantled building has given its items back. A temporary one stands in for a
			// lightweight building, which is counted from the subsystem's data below.
			if (!Building->GetIsDismantled() && !Building->GetIsLightweightTemporary())
			{
				Building->Stat_Cost(Costs);
				Add(Stock,
					FFactoryCustomizationData::GetCustomizationRefunds(
						World, Building->GetCustomizationData_Native(), nullptr, Building->GetBuiltWithRecipe()));
			}
		}
		for (const AKRVehicle* const Vehicle : TActorRange<AKRVehicle>(World))
		{
			if (!Vehicle->GetIsDismantled())
			{
				Vehicle->Stat_Cost(Costs);
			}
		}
		// Lightweight buildings are not actors, so the loops above do not meet them. Without a
		// recipe there is no cost to look up.
		for (const auto& OfClass : AKRLightweightBuildableSubsystem::Get(World)->GetAllRuntimeInstanceData())
		{
			for (const FRuntimeBuildableInstanceData& Lightweight : OfClass.Value)
			{
				if (Lightweight.HasRecipe())
				{
					Costs.Append(UKRRecipe::GetIngredients(Lightweight.BuiltWithRecipe));
					Add(Stock, FFactoryCustomizationData::GetCustomizationRefunds(World, Lightweight.CustomizationData, nullptr, Lightweight.BuiltWithRecipe));
				}
			}
		}
		Add(Stock, Costs);
	}

	/** Adds what the players have paid for milestones, research and phases of the game, also if it is not the whole price. */
	void AddPayments(FStock& Stock, UWorld* World)
	{
		AKRSchematicManager* const Schematics = AKRSchematicManager::Get(World);
		TArray<TSubclassOf<UKRSchematic>> Paid;
		Schematics->GetAllPurchasedSchematics(Paid);
		// These are part payments, so the amounts paid are added and not the price of the
		// schematic.
		for (const FSchematicCost& Part : ValueOf<TArray<FSchematicCost>>(Schematics, TEXT("mPaidOffSchematic")))
		{
			Add(Stock, Part.ItemCost);
		}
		AKRResearchManager* const Research = AKRResearchManager::Get(World);
		Research->GetAllCompletedResearch(Paid);
		// Research that is still running has been paid for, but is not yet among the completed.
		for (const FResearchTime& Ongoing : ValueOf<TArray<FResearchTime>>(Research, TEXT("mOngoingResearch")))
		{
			Paid.Add(Ongoing.ResearchData.Schematic);
		}
		for (const TSubclassOf<UKRSchematic>& Schematic : Paid)
		{
			Add(Stock, UKRSchematic::GetCost(Schematic));
		}

		// The target phase counts with what has been paid towards it so far, and each phase up to
		// the current one with its full costs.
		AKRGamePhaseManager* const Phases = AKRGamePhaseManager::Get(World);
		Add(Stock, ValueOf<TArray<FItemAmount>>(Phases, TEXT("mTargetGamePhasePaidOffCosts")));
		for (const UKRGamePhase* const Phase : ValueOf<TArray<TObjectPtr<UKRGamePhase>>>(Phases, TEXT("mCachedGamePhases")))
		{
			if (Phase->mGamePhase <= Phases->GetGamePhase())
			{
				Add(Stock, Phase->mCosts);
			}
		}
	}

	/** Returns what there is more, or less, than if nothing had been mined. */
	FItemCounts GetTotals(const FStock& Stock)
	{
		FItemCounts Totals = Stock.Held;
		// An insert keeps an entry that is there already, so this relies on no solid having the
		// name of a fluid.
		Totals.insert(Stock.Fluids.begin(), Stock.Fluids.end());
		for (const auto& [Item, Num] : Stock.Mined)
		{
			// Mined items came out of a node: 100 ore mined and 100 ore in a box give a total of
			// 0.
			Totals[Item] -= Num;
		}
		return Totals;
	}

	/** Returns the inventory from which a thing burns its fuel or flushes what is in it, or null. A drone burns what its station holds. */
	UKRInventoryComponent* FindTank(const AActor& Thing)
	{
		const AKRRestroom* const Restroom = Cast<AKRRestroom>(&Thing);
		const AKRBuildableGeneratorFuel* const Generator = Cast<AKRBuildableGeneratorFuel>(&Thing);
		const AKRBuildablePortal* const Portal = Cast<AKRBuildablePortal>(&Thing);
		const AKRBuildableDroneStation* const Port = Cast<AKRBuildableDroneStation>(&Thing);
		const AKRWheeledVehicle* const Truck = Cast<AKRWheeledVehicle>(&Thing);
		return Generator ? Generator->GetFuelInventory()
			: Portal     ? Portal->GetFuelInventory()
			: Port       ? Port->GetFuelInventory()
			: Truck      ? Truck->GetFuelInventory()
			: Restroom   ? Restroom->GetStorageInventory()
						 : nullptr;
	}

	/** Returns whether a pickup sticks to the body of a creature, as on boars that have rolled in clay. */
	bool IsCarriedByCreature(const AKRItemPickup& Pickup) { return Cast<AKRCreature>(Pickup.GetAttachParentActor()) != nullptr; }

	/** Returns whether the items of a thing have been refunded, and are only cleared away. */
	bool IsDismantled(const AActor& Thing)
	{
		const AKRBuildable* const Building = Cast<AKRBuildable>(&Thing);
		const AKRVehicle* const Vehicle = Cast<AKRVehicle>(&Thing);
		return Building ? Building->GetIsDismantled() : Vehicle && Vehicle->GetIsDismantled();
	}
}

/** Writes down what happens in a world, on any thread. */
class FLedgerBook final : public FOutputDevice, public std::enable_shared_from_this<FLedgerBook>
{
public:
	// Watches the actors that are there and has later ones reported. The book must be owned by a
	// shared pointer, since Watch asks for one. The accounts are left as they are, which lets
	// Continue set them beforehand.
	void Follow(UWorld* NewWorld)
	{
		Stop();
		World = NewWorld;
		for (AActor* const Actor : TActorRange<AActor>(NewWorld))
		{
			Watch(*Actor);
		}
		// An actor gets its inventories while it begins play.
		SpawnHandle = World->AddOnActorSpawnedHandler(FOnActorSpawned::FDelegate::CreateLambda([this](AActor* Actor) { NewActors.Add(Actor); }));
		FrameHandle = FWorldDelegates::OnWorldPostActorTick.AddLambda(
			[this](UWorld* Ticked, ELevelTick, float)
			{
				// The delegate is shared by all worlds of the process, and a test may run several
				// at once. New actors come first, so that a new pickup enters the list with its
				// present number and does not pass for regrowth.
				if (Ticked == World)
				{
					WatchNewActors();
					WriteRegrowth();
					WriteGifts();
				}
			});
		CraftHandle = AKRStatisticsSubsystem::Get(NewWorld)->mOnItemsManuallyCraftedDelegate.AddLambda(
			[this](AKRPlayerState* Crafter, const FItemAmount& Product) { WriteCraft(Crafter, Product); });
		// Serialize reads what the grinders take from this category, so its detailed messages must
		// get through. Stop sets the default again.
		LogResourceSink.SetVerbosity(ELogVerbosity::VeryVerbose);
		FOutputDeviceRedirector::Get()->AddOutputDevice(this);
	}

	// Also runs on a book that has never followed a world, and may run again after that. The
	// delegates on the inventories stay bound: their lambdas share ownership of the book and can
	// still write into it. The accounts are kept.
	void Stop()
	{
		if (World.IsValid())
		{
			World->RemoveOnActorSpawnedHandler(SpawnHandle);
			if (AKRStatisticsSubsystem* const Statistics = AKRStatisticsSubsystem::Get(World.Get()))
			{
				Statistics->mOnItemsManuallyCraftedDelegate.Remove(CraftHandle);
			}
		}
		NewActors.Empty();
		RegrowingPickups.Empty();
		CarriedLoot.Empty();
		Gifts.Empty();
		FWorldDelegates::OnWorldPostActorTick.Remove(FrameHandle);
		FOutputDeviceRedirector::Get()->RemoveOutputDevice(this);
		LogResourceSink.ResetFromDefault();
	}

	// Drops null items and coupons before anything is booked. The number may be negative, to take
	// back an earlier entry.
	void Write(TMap<FString, int64> FItemAccounts::* Account, TSubclassOf<UKRItemDescriptor> Item, int64 Num)
	{
		if (IsCounted(Item))
		{
			Write(Account, GetName(Item), Num);
		}
	}

	/** Books the loot and the seeds among the actors that have been spawned since the last frame, and the loot that has gone with its creature. */
	void WatchNewActors()
	{
		// The list is emptied before it is walked, so each actor is booked once, even if a save
		// calls this in the middle of a frame. Actors that spawn meanwhile go into the new list.
		for (const TWeakObjectPtr<AActor>& Actor : std::exchange(NewActors, {}))
		{
			if (!Actor.IsValid())
			{
				continue;
			}
			Watch(*Actor);
			const AKRItemPickup* const Pickup = Cast<AKRItemPickup>(Actor.Get());
			// Loot comes from nowhere, so it is booked as made. It is known by a drop pod as its
			// owner, a creature as its instigator, or a creature that it is attached to.
			if (Pickup && (Cast<AKRDropPod>(Pickup->GetOwner()) || Cast<AKRCreature>(Pickup->GetInstigator()) || IsCarriedByCreature(*Pickup)))
			{
				const FInventoryStack& Loot = Pickup->GetPickupItems();
				Write(&FItemAccounts::Made, Loot.Item.ItemClass, Loot.NumItems);
			}
			if (Pickup && Pickup->GetItemState() == EItemState::ES_SEED && Pickup->HasActorBegunPlay())
			{
				// A planted seed has cost one item. Its kind is read from the defaults of the
				// pickup's class.
				Write(&FItemAccounts::Used, Pickup->GetClass()->GetDefaultObject<AKRItemPickup>()->GetPickupItems().Item.ItemClass, 1);
			}
		}
		WriteOffLoot();
	}

	// Returns a copy made under the lock, because other threads may be writing at the same time.
	FItemAccounts GetAccounts() const
	{
		const std::lock_guard Guard(Lock);
		return Accounts;
	}

	void SetAccounts(const FItemAccounts& NewAccounts)
	{
		const std::lock_guard Guard(Lock);
		Accounts = NewAccounts;
	}

private:
	// Takes the lock itself, and the mutex is not recursive, so no caller may hold it. This
	// overload does not filter coupons: whoever has only a name must do that first.
	void Write(TMap<FString, int64> FItemAccounts::* Account, const FString& Item, int64 Num)
	{
		const std::lock_guard Guard(Lock);
		(Accounts.*Account).FindOrAdd(Item) += Num;
	}

	/** Only the log tells which items the grinders take. */
	virtual void Serialize(const TCHAR* Text, ELogVerbosity::Type, const FName& Category) override
	{
		if (Category != LogResourceSink.GetCategoryName())
		{
			return;
		}
		FString Item = Text;
		if (Item.RemoveFromStart(TEXT("Resource sink collected item ")))
		{
			// The prefix is gone by now, so "Clay worth 12" is cut at index 4 and leaves "Clay".
			// The name is then compared with that of the coupon, as there is no class to ask.
			Item.LeftInline(Item.Find(TEXT(" worth ")));
			if (Item != GetName(UKRResourceSinkSettings::GetCouponClass()))
			{
				Write(&FItemAccounts::Ground, Item, 1);
			}
		}
	}

	/** Takes back what was booked for loot that nobody has taken before its creature went. */
	void WriteOffLoot()
	{
		CarriedLoot.RemoveAll(
			[this](TPair<TWeakObjectPtr<const AKRItemPickup>, FInventoryStack>& Loot)
			{
				auto& [Pickup, Items] = Loot;
				if (Pickup.IsValid())
				{
					// Remembers what is left in each frame, because a pickup that is gone can no
					// longer be asked.
					Items = Pickup->GetPickupItems();
					return false;
				}
				// If 3 items vanish with their creature, the stock falls by 3 and so does the
				// account of what was made, which keeps the balance. This also holds for loot that
				// was there before the book was opened and was never booked.
				Write(&FItemAccounts::Made, Items.Item.ItemClass, -Items.NumItems);
				return true;
			});
	}

	/** Writes down what has grown back in this frame, such as a heap of ore overnight. */
	void WriteRegrowth()
	{
		for (auto& [Pickup, NumBefore] : RegrowingPickups)
		{
			// A pickup that is gone counts as 0 and so never passes the test below, which keeps
			// the null pointer from being used.
			const int32 Num = Pickup.IsValid() ? Pickup->GetNumItems() : 0;
			if (Num > NumBefore)
			{
				Write(&FItemAccounts::Made, Pickup->GetPickupItems().Item.ItemClass, Num - NumBefore);
			}
			// The last number is renewed after a fall too. If 3 items go down to 1 and later back
			// to 3, then 2 are booked. The fall itself is not, as those items have only moved
			// elsewhere.
			NumBefore = Num;
		}
	}

	/** Writes down what was in the gifts that somebody has picked up in this frame. */
	void WriteGifts()
	{
		Gifts.RemoveAll(
			[this](const TWeakObjectPtr<const AKRFallingGiftBundle>& Gift)
			{
				// A gift that exists but can no longer be used has been picked up. It leaves the
				// list at once, so its items are booked a single time. A gift that has vanished is
				// dropped without an entry.
				const bool bWasPickedUp = Gift.IsValid() && !IKRUseableInterface::Execute_IsUseable(Gift.Get());
				const FKRRandomGiftReward* const Reward = bWasPickedUp ? Gift->GetSelectedReward() : nullptr;
				for (const FInventoryStack& Each : Reward ? Reward->mItemsToGive : TArray<FInventoryStack>())
				{
					Write(&FItemAccounts::Made, Each.Item.ItemClass, Each.NumItems);
				}
				return bWasPickedUp || !Gift.IsValid();
			});
	}

	// Binds the book to the inventories of one actor, and must run once for each, or every change
	// would be booked twice. The lambdas hold the book by a shared pointer, so it lives as long as
	// a machine may still write into it.
	void Watch(const AActor& Actor)
	{
		const std::shared_ptr<FLedgerBook> Self = shared_from_this();
		const AKRItemPickup* const Pickup = Cast<AKRItemPickup>(&Actor);
		if (Pickup && Pickup->CanEverRespawn())
		{
			RegrowingPickups.Emplace(Pickup, Pickup->GetNumItems());
		}
		if (Pickup && IsCarriedByCreature(*Pickup))
		{
			CarriedLoot.Emplace(Pickup, Pickup->GetPickupItems());
		}
		if (const AKRFallingGiftBundle* const Gift = Cast<AKRFallingGiftBundle>(&Actor))
		{
			Gifts.Add(Gift);
		}
		const AKRBuildableResourceExtractor* const Extractor = Cast<AKRBuildableResourceExtractor>(&Actor);
		// What comes out of a node is seen by the fall of its stock. Any other source has no stock
		// that Count reads, so its output is booked as made.
		if (Extractor && !Cast<AKRResourceNode>(Cast<UObject>(Extractor->GetExtractableResource())))
		{
			Extractor->GetOutputInventory()->OnItemAddedNativeDelegate.AddLambda(
				[Self](TSubclassOf<UKRItemDescriptor> Item, int32 Num, UKRInventoryComponent*) { Self->Write(&FItemAccounts::Made, Item, Num); });
		}
		if (const AKRBuildableManufacturer* const Machine = Cast<AKRBuildableManufacturer>(&Actor))
		{
			Machine->GetOutputInventory()->OnItemAddedNativeDelegate.AddLambda(
				[Self, Machine](TSubclassOf<UKRItemDescriptor> Item, int32 Num, UKRInventoryComponent* Source)
				{
					// Without a source inventory the items have come into being here. With one
					// they have only been moved, for example put back by a player.
					if (!Source)
					{
						Self->WriteProduct(*Machine, Item, Num);
					}
				});
		}
		if (const AKRBuildableResourceSinkShop* const Shop = Cast<AKRBuildableResourceSinkShop>(&Actor))
		{
			Shop->GetShopInventory()->OnItemAddedNativeDelegate.AddLambda(
				[Self](TSubclassOf<UKRItemDescriptor> Item, int32 Num, UKRInventoryComponent* Source)
				{
					// The price is paid in coupons, which are not counted, so only the goods are
					// booked.
					if (!Source)
					{
						Self->Write(&FItemAccounts::Made, Item, Num);
					}
				});
		}
		if (const AKRDropPod* const Pod = Cast<AKRDropPod>(&Actor))
		{
			Pod->GetLootInventory()->OnItemAddedNativeDelegate.AddLambda(
				[Self, Pod](TSubclassOf<UKRItemDescriptor> Item, int32 Num, UKRInventoryComponent* Source)
				{
					if (!Source)
					{
						Self->Write(&FItemAccounts::Made, Item, Num);
						const FKRDropPodUnlockCost Cost = Pod->GetUnlockCost();
						const bool bTakesItems = Cost.CostType == EKRDropPodUnlockCostType::Item;
						Self->Write(&FItemAccounts::Used, Cost.ItemCost.ItemClass, bTakesItems ? Cost.ItemCost.Amount : 0);
					}
				});
		}
		if (const AKRBuildableCalendar* const Calendar = Cast<AKRBuildableCalendar>(&Actor))
		{
			Calendar->GetInventory()->OnItemRemovedNativeDelegate.AddLambda(
				[Self](TSubclassOf<UKRItemDescriptor> Item, int32 Num, UKRInventoryComponent* Target)
				{
					// The calendar's contents are left out of the count, so its items first appear
					// when they move to another inventory. A removal without a target brings
					// nothing into the stock.
					if (Target)
					{
						Self->Write(&FItemAccounts::Made, Item, Num);
					}
				});
		}
		if (UKRInventoryComponent* const Tank = FindTank(Actor))
		{
			Tank->OnItemRemovedNativeDelegate.AddLambda(
				[Self, &Actor](TSubclassOf<UKRItemDescriptor> Item, int32 Num, UKRInventoryComponent* Target)
				{
					// Without a target the items are gone for good. The exception is a thing that
					// has been dismantled, whose items are refunded and must not count as burnt.
					if (!Target && !IsDismantled(Actor))
					{
						Self->Write(&FItemAccounts::Burnt, Item, Num);
					}
				});
		}
	}

	void WriteIngredients(TSubclassOf<UKRRecipe> Recipe)
	{
		for (const FItemAmount& Each : UKRRecipe::GetIngredients(Recipe))
		{
			Write(&FItemAccounts::Used, Each.ItemClass, Each.Amount);
		}
	}

	/** Writes down one craft by hand, at the bench that the player uses. */
	void WriteCraft(const AKRPlayerState* Crafter, const FItemAmount& Product)
	{
		Write(&FItemAccounts::Made, Product.ItemClass, Product.Amount);
		for (const UKRWorkBench* const Bench : TObjectRange<UKRWorkBench>())
		{
			// The range runs over the benches of all worlds in the process, so the world is
			// compared as well as the user.
			if (Bench->GetWorld() == World && Bench->GetWorkBenchUser() && Bench->GetWorkBenchUser()->GetControllingPlayerState() == Crafter)
			{
				WriteIngredients(Bench->GetCurrentRecipe());
			}
		}
	}

	// Runs once for each product that arrives. If a recipe gives 3 of A and then 2 of B, the
	// ingredients are booked with A alone, while both products are booked as made. The recipe must
	// have at least one product, since the first is read without a test.
	void WriteProduct(const AKRBuildableManufacturer& Machine, TSubclassOf<UKRItemDescriptor> Item, int32 Num)
	{
		Write(&FItemAccounts::Made, Item, Num);
		// With its first product, a machine has completed a run. A boosted one makes more of the same ingredients.
		if (UKRRecipe::GetProducts(Machine.GetCurrentRecipe())[0].ItemClass == Item)
		{
			WriteIngredients(Machine.GetCurrentRecipe());
		}
	}

	TWeakObjectPtr<UWorld> World;
	TArray<TWeakObjectPtr<AActor>> NewActors;
	/** With the number of items that each held at the end of the last frame. */
	TArray<TPair<TWeakObjectPtr<const AKRItemPickup>, int32>> RegrowingPickups;
	/** With what each held at the end of the last frame. */
	TArray<TPair<TWeakObjectPtr<const AKRItemPickup>, FInventoryStack>> CarriedLoot;
	TArray<TWeakObjectPtr<const AKRFallingGiftBundle>> Gifts;
	FDelegateHandle SpawnHandle, FrameHandle, CraftHandle;
	mutable std::mutex Lock;
	FItemAccounts Accounts;
};

// Brings the book up to date and copies its accounts into the page, so that the save holds
// accounts that match its actors. A page that has just been loaded has no book until Continue
// gives it one.
void ALedgerPage::PreSaveGame_Implementation(int32, int32)
{
	if (Book)
	{
		Book->WatchNewActors(); // The save holds them already.
		Accounts = Book->GetAccounts();
	}
}

FLedger::FLedger()
	: Book(std::make_shared<FLedgerBook>())
{}

// The lambdas on the inventories may keep the book alive after the ledger. It must therefore be
// stopped here, or it would go on listening to the world and the log.
FLedger::~FLedger() { Book->Stop(); }

void FLedger::Open(UWorld* World, bool bInIsBuildingFree)
{
	bIsBuildingFree = bInIsBuildingFree;
	LimitNodes(World);
	for (AKRResourceNode* const Node : TActorRange<AKRResourceNode>(World))
	{
		// With every node filled to the same number, what has been mined starts at 0 and can be
		// read later from the number that is left.
		SetValue(Node, TEXT("mResourcesLeft"), NumInFullNode);
		Node->FlushNetDormancy();
	}
	Book->Stop();
	Book = std::make_shared<FLedgerBook>(); // The machines of an earlier world may still write into the old one.
	Book->Follow(World);
	// A world that was opened with a ledger before has a page already. It is used again, so that
	// Continue finds just one.
	const TActorIterator<ALedgerPage> OldPage(World);
	(OldPage ? *OldPage : World->SpawnActor<ALedgerPage>())->Book = Book;
	FirstTotals = GetTotals(Count(World));
}

// Goes on in a world that was loaded from a save, with the accounts as they were at that save. The
// world must hold a page, which is taken without a test. The first totals are not saved, so this
// must be the same ledger that was opened. The nodes are not refilled, or what was mined before
// would be forgotten.
void FLedger::Continue(UWorld* World)
{
	LimitNodes(World);
	ALedgerPage* const Page = *TActorIterator<ALedgerPage>(World);
	Book->SetAccounts(Page->Accounts);
	Book->Follow(World);
	Page->Book = Book;
}

void FLedger::LimitNodes(UWorld* World)
{
	for (AKRResourceNode* const Node : TActorRange<AKRResourceNode>(World))
	{
		SetValue(Node, TEXT("mAmount"), EResourceAmount::RA_Rich);
	}
}

// Notes items that the test itself hands out, so that Balances does not take them for a surplus.
void FLedger::BookGift(TSubclassOf<UKRItemDescriptor> Item, int32 Num) { Book->Write(&FItemAccounts::Given, Item, Num); }

FStock FLedger::Count(UWorld* World) const
{
	FStock Stock;
	for (AActor* const Actor : TActorRange<AActor>(World))
	{
		AddContents(Stock, *Actor);
		if (AKRResourceNode* const Node = Cast<AKRResourceNode>(Actor))
		{
			// A node with 999,400 left has given 600.
			Add(Stock.Mined, Node->GetResourceClass(), NumInFullNode - ValueOf<int32>(Node, TEXT("mResourcesLeft")));
		}
	}
	// If building costs nothing, no items went into the buildings, and counting their price would
	// show a surplus.
	if (!bIsBuildingFree)
	{
		AddBuildingCosts(Stock, World);
	}
	TArray<FItemAmount> Uploaded;
	AKRCentralStorageSubsystem::Get(World)->GetAllItemsFromCentralStorage(Uploaded);
	Add(Stock, Uploaded);
	AddPayments(Stock, World);
	return Stock;
}

// Takes the first totals and the accounts off the present totals, which must leave nothing. Say
// 600 ore are mined, 300 of them smelted into 300 ingots: ore stands at 300 - 600 = -300, and the
// 300 used bring it to 0. The ingots stand at 300, less 300 made.
testing::AssertionResult FLedger::Balances(UWorld* World) const
{
	const FStock Stock = Count(World);
	FItemCounts Surplus = GetTotals(Stock);
	for (const auto& [Item, Num] : FirstTotals)
	{
		// An item that has disappeared altogether gets a new entry here: 50 at first and none now
		// give -50.
		Surplus[Item] -= Num;
	}
	const FItemAccounts Accounts = GetAccounts();
	Add(Surplus, Accounts.Made, -1);
	Add(Surplus, Accounts.Given, -1);
	Add(Surplus, Accounts.Used, 1);
	Add(Surplus, Accounts.Burnt, 1);
	Add(Surplus, Accounts.Ground, 1);

	FItemCounts Made;
	Add(Made, Accounts.Made, 1);
	for (const AKRBuildableCheatFluidSpawner* const Cask : TActorRange<AKRBuildableCheatFluidSpawner>(World))
	{
		// Such a cask can add or take fluid without any entry, so its fluid is left out of the
		// comparison.
		Surplus.erase(TCHAR_TO_UTF8(*GetName(Cask->GetResourceType())));
	}
	testing::AssertionResult Result = testing::AssertionSuccess();
	for (const auto& [Item, Num] : Surplus)
	{
		// Pipes count in cubic metres, and round.
		const double LitresLostToRounding = 5.0 + 0.0001 * Made[Item];
		// Solids must match exactly. A fluid may be off by 5, and by 1 more for each 10,000 made:
		// with 50,000 made, by 10.
		const bool bBalances = FMath::Abs(Num) <= (Stock.Fluids.contains(Item) ? LitresLostToRounding : 0.0);
		if (!bBalances) // Also if it is no number.
		{
			// The first mismatch starts a failure and later ones add to it, so that the message
			// names every item that is off.
			Result = (Result ? testing::AssertionFailure() : Result) << Item << " is off by " << Num << ". ";
		}
	}
	return Result;
}

FItemAccounts FLedger::GetAccounts() const { return Book->GetAccounts(); }
