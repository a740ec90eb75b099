/*
 * Compares what a dosimeter at the origin last received with a sum worked out here from an
 * inverse-square law with exponential damping. The fixture first strips the opened map of its own
 * sources, so that only the emitters a test adds are counted. Emitters come straight from several
 * threads, or from inventories, pickups and belts; they are then moved, emptied or destroyed, and
 * the exposure is read again after a tick. Other tests change the receivers in the middle of an
 * exposure and watch a player's health.
 */
#include "Async/ParallelFor.h"
#include "Belts.h"
#include "Buildings.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRHealthComponent.h"
#include "DisplayDebugHelpers.h"
#include "Engine/Canvas.h"
#include "EngineUtils.h"
#include "EnvironmentTypes.h"
#include "GameFramework/PlayerController.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "SetValue.h"
#include "World/KRRadiationSettings.h"
#include "World/KRRadioactivitySubsystem.h"
#include "SeedOf.h"

namespace
{
	class Radiation : public FBuildingFixture
	{
	public:
		void OpenQuietMap()
		{
			Server = &Open();
			World = Server->Get();
			Subsystem = AKRRadioactivitySubsystem::Get(World);
			// A frame passes first, so that the sources the map's own actors announce on opening
			// are there to be removed.
			Tick();
			for (TActorIterator<AActor> It(World); It; ++It)
			{
				Subsystem->RemoveSource(*It);
			}
		}

		ADosimeter* Spawn(const FVector& Location) { return World->SpawnActor<ADosimeter>(ADosimeter::StaticClass(), FTransform(Location)); }

		/** Returns the intensity of pitchblende at a place, for a receiver at the origin. */
		static double IntensityOf(const FVector& Place, int32 Amount)
		{
			// The floor of 1.5 metres keeps an emitter at the receiver's own place finite. One
			// item at 10 metres gives 15 * exp(-0.2) / (4 * pi * 100), about 0.0098.
			const double Metres = FMath::Max(Place.Size() / 100.0, 1.5);
			return Amount * 15.0 * FMath::Exp(-0.02 * Metres) / (4.0 * UE_DOUBLE_PI * Metres * Metres);
		}

		/** Opens the map with settings under which a receiver gets a thousandth of any intensity. */
		void OpenForMeasuring()
		{
			UKRRadiationSettings* const Settings = ChangeDefaults<UKRRadiationSettings>();
			// An exposure is the intensity divided by this maximum, so the tests multiply Amount
			// by 1000 to get the intensity back. The threshold of 0 keeps faint, distant emitters
			// in the sum.
			Settings->mMaxIntensity = 1000.f;
			Settings->mMinRadiationThreshold = 0.f;
			OpenQuietMap();
		}

		FTestWorld* Server = nullptr;
		UWorld* World = nullptr;
		AKRRadioactivitySubsystem* Subsystem = nullptr;
		const TSubclassOf<UKRItemDescriptor> Pitchblende = LoadContentClass(TEXT("Items/Desc_Pitchblende"));
	};
}

TEST_F(Radiation, ExposureIsThePlainSumOfTheLivingEmitters)
{
	OpenForMeasuring();
	FRandomStream Random(SeedOf(3));
	const auto AnyPlace = [&Random] { return FVector(Random.FRandRange(-3000.f, 3000.f), Random.FRandRange(-3000.f, 3000.f), 100.0); };
	ADosimeter* const Receiver = Spawn(FVector::ZeroVector);
	TArray<AActor*> Owners;
	for (int32 Index = 0; Index < 60; ++Index)
	{
		Owners.Add(Spawn(AnyPlace()));
	}

	const FVector Offset(0, 0, 200);
	for (int32 Round = 1; Round <= 10; ++Round)
	{
		ParallelFor(Owners.Num(),
			[&](int32 Index)
			{
				// A slot that is emptied and filled again in one frame radiates.
				AActor* const Owner = Owners[Index];
				Subsystem->QueueRemoveEmitter(Owner, 0);
				Subsystem->QueueSetEmitter(Owner, Owner->GetRootComponent(), FVector::ZeroVector, Pitchblende, Round, 0);
				// Takes away the two emitters added in the round before but not the slot queued
				// just above: the sum below counts Round items at the owner and just two at the
				// offset.
				Subsystem->ClearEmitters(Owner);
				Subsystem->QueueSetEmitters(Owner, Owner->GetRootComponent(), { Offset, Offset }, { Pitchblende, Pitchblende }, 1, INDEX_NONE);
			});
		// This owner dies with its changes still queued, and in every third round garbage is also
		// collected before the tick that follows. Its emitters must not reach the sum.
		Owners.Pop()->Destroy();
		if (Round % 3 == 0)
		{
			CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		}
		Tick();
		// Moved after its emitters were set and without queueing them again, so the next tick must
		// read the owner's current location.
		Owners[Round]->SetActorLocation(AnyPlace());
		Tick();

		double Sum = 0.0;
		FVector Direction = FVector::ZeroVector;
		const auto Add = [&](const FVector& Place, int32 Amount)
		{
			const double Intensity = IntensityOf(Place, Amount);
			Sum += Intensity;
			Direction += Place * Intensity;
		};
		for (const AActor* const Owner : Owners)
		{
			Add(Owner->GetActorLocation(), Round);
			Add(Owner->GetActorLocation() + Offset, 2);
		}
		EXPECT_NEAR(Receiver->Amount * 1000.0, Sum, Sum * 1e-4);
		EXPECT_TRUE(Receiver->Direction.Equals(Direction, 1.0));
	}
}

TEST_F(Radiation, GoodsInContainersOnBeltsAndOnTheGroundAddUp)
{
	OpenForMeasuring();
	// Only the belts near a player radiate.
	Server->Join(TEXT("?Name=Ada"))->GetPawn()->SetActorLocation(FVector(0, 0, 100));
	const ADosimeter* const Receiver = Spawn(FVector::ZeroVector);
	FRandomStream Random(SeedOf(9));
	TArray<TPair<AActor*, int32>> Stocks;
	TArray<AKRBuildableConveyorBelt*> Belts;
	for (int32 Lane = 1; Lane <= 5; ++Lane)
	{
		const auto AnyPlace = [&] { return FVector(Random.FRandRange(-3000.f, 3000.f), Lane * 500.0, 0.0); };
		const FInventoryStack Stack(Random.RandRange(1, 100), Pitchblende);
		AKRBuildable* const Depot = SpawnBuilding(World, TEXT("Buildables/Build_Depot"), AnyPlace());
		Depot->FindComponentByClass<UKRInventoryComponent>()->AddStack(Stack);
		Stocks.Emplace(Depot, Stack.NumItems);
		Stocks.Emplace(AKRItemPickup_Spawnable::CreateItemDrop(nullptr, World, Stack, AnyPlace(), FRotator::ZeroRotator), Stack.NumItems);

		Belts.Add(SpawnBeltRun(World, FastBelt, FVector(-500, Lane * -200.0, 100), { 1000.f })[0]);
		Belts.Last()->AddItems({ FConveyorBeltItem(FInventoryItem(Pitchblende), 600.f), FConveyorBeltItem(FInventoryItem(Pitchblende), 200.f) });
	}

	// The items run to the ends of their belts, and stay there.
	Advance(5.0);
	// Each pass checks the sum, then removes one lane's pickup, depot and belt, so whatever is
	// destroyed must also leave the total.
	while (!Belts.IsEmpty())
	{
		double Sum = 0.0;
		for (const TPair<AActor*, int32>& Stock : Stocks)
		{
			Sum += IntensityOf(Stock.Key->GetActorLocation(), Stock.Value);
		}
		for (const AKRBuildableConveyorBelt* const Belt : Belts)
		{
			ASSERT_TRUE(Belt->GetIsSignificant());
			ASSERT_EQ(Belt->GetItems().Num(), 2);
			for (const FConveyorBeltItem& Item : Belt->GetItems())
			{
				FVector Place, Direction;
				Belt->GetLocationAndDirectionAtOffset(Item.Offset, Place, Direction);
				Sum += IntensityOf(Place, 1);
			}
		}
		EXPECT_NEAR(Receiver->Amount * 1000.0, Sum, Sum * 1e-3);

		Stocks.Pop().Key->Destroy();
		Stocks.Pop().Key->Destroy();
		Belts.Pop()->Destroy();
		Advance(0.5);
	}
}

TEST_F(Radiation, APickupRadiatesOnlyWhatIsLeftOfIt)
{
	UClass* const Class = LoadContentClass(TEXT("Inventory/Pickup_ClayBank"));
	// RespawnItems refills the pickup from this class default, which is why 8 items are back near
	// the end of the test.
	SetValue(ChangeDefaults<AKRItemPickup>(Class), TEXT("mPickupItems"), FInventoryStack(8, Pitchblende));
	OpenForMeasuring();
	ADosimeter* const Receiver = Spawn(FVector::ZeroVector);
	AKRItemPickup* const Bank = World->SpawnActor<AKRItemPickup>(Class, FTransform::Identity);
	const auto MeasureItems = [&]
	{
		// A receiver is not called when nothing radiates, so without the reset the last amount
		// would pass for a new one.
		Receiver->Amount = 0.f;
		Tick();
		return FMath::RoundToInt32(Receiver->Amount * 1000.0 / IntensityOf(FVector::ZeroVector, 1));
	};

	Bank->SetNumItems(8);
	EXPECT_EQ(MeasureItems(), 8);
	Bank->EatenByCreature(3);
	EXPECT_EQ(MeasureItems(), 5);
	Bank->EatenByCreature(5);
	EXPECT_EQ(MeasureItems(), 0);
	Bank->RespawnItems();
	EXPECT_EQ(MeasureItems(), 8);
	Bank->ClearPickup();
	EXPECT_EQ(MeasureItems(), 0);
}

TEST_F(Radiation, ReceiversMayDieAndSpawnDuringTheirExposure)
{
	ChangeDefaults<UKRRadiationSettings>()->mMinDistanceToSource = 0.f;
	OpenQuietMap();
	ADosimeter *const First = Spawn(FVector::ZeroVector), *const Second = Spawn(FVector::ZeroVector), *const Third = Spawn(FVector::ZeroVector);
	ADosimeter* const Far = Spawn(FVector(20000, 0, 0));
	// Changes the set of receivers while the subsystem goes through it: the one being served, one
	// still to come and a new one. The loop must skip Second and still reach Third.
	First->OnExposed = [&]
	{
		First->Destroy();
		Second->Destroy();
		Spawn(FVector::ZeroVector);
	};
	Subsystem->SetEmitter(Third, nullptr, FVector::ZeroVector, 5.f, 1);
	Subsystem->Tick(0.1f);
	EXPECT_EQ(Second->NumExposures, 0);
	EXPECT_EQ(Far->NumExposures, 0);
	// The emitter sits on Third itself, and the minimum distance is 0 as well. The amount still
	// has to stop at 1, and the direction must not come from a division by zero.
	EXPECT_EQ(Third->Amount, 1.f);
	EXPECT_FALSE(Third->Direction.ContainsNaN());

	UCanvas* const Canvas = NewObject<UCanvas>();
	float LineHeight = 0.f, Y = 0.f;
	Subsystem->DisplayDebug(Canvas, FDebugDisplayInfo({ FName(TEXT("Radiation")) }, {}), LineHeight, Y);
	EXPECT_TRUE(Canvas->DisplayDebugManager.GetDrawnStrings().Contains(TEXT("1 @ ") + Third->GetName()));

	Subsystem->SetEmitter(Third, nullptr, FVector::ZeroVector, 0.5f, 1);
	Subsystem->Tick(0.1f);
	EXPECT_EQ(Third->NumExposures, 1) << "a decay below the threshold removes the emitter";
}

TEST_F(Radiation, NodesAndCarriedGoodsHurtAPlayer)
{
	AKRCharacterPlayer* const Player = CastChecked<AKRCharacterPlayer>(Open().Join(TEXT("?Name=Ada"))->GetPawn());
	const auto HurtsAt = [&](const FVector& Location)
	{
		Player->TeleportTo(Location, FRotator::ZeroRotator, false, true);
		// Gives the move a second to take effect, so that harm from the previous place is not
		// counted at this one.
		Advance(1.0);
		const float Health = Player->GetHealthComponent()->GetCurrentHealth();
		Advance(2.0);
		return Player->GetHealthComponent()->GetCurrentHealth() < Health;
	};
	Advance(10.0, 0.25f);
	EXPECT_TRUE(HurtsAt(FVector(-20000, -29300, 100)));
	EXPECT_FALSE(HurtsAt(FVector(-20000, -28000, 100)));
	Player->GetInventory()->AddStack(FInventoryStack(5, Pitchblende));
	EXPECT_TRUE(HurtsAt(FVector(0, 0, 100)));
}
