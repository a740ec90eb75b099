/*
 * Checks the amount and direction of the radiation that receivers get, what happens when receivers
 * vanish during an exposure, and the harm done to a player. The first two tests strip the map of
 * its own emitters, place dosimeters as receivers and emitter owners, and read them after the
 * subsystem has ticked. The third keeps the map's emitters and watches a player's health.
 */
#include "Async/ParallelFor.h"
#include "Buildings.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRHealthComponent.h"
#include "DisplayDebugHelpers.h"
#include "Engine/Canvas.h"
#include "EngineUtils.h"
#include "EnvironmentTypes.h"
#include "GameFramework/PlayerController.h"
#include "Inventory/KRInventoryComponent.h"
#include "World/KRRadiationSettings.h"
#include "World/KRRadioactivitySubsystem.h"

namespace
{
	class Radiation : public FBuildingFixture
	{
	public:
		void OpenQuietMap()
		{
			World = Open();
			Subsystem = AKRRadioactivitySubsystem::Get(World);
			Tick();
			for (TActorIterator<AActor> It(World); It; ++It)
			{
				Subsystem->RemoveSource(*It);
			}
		}

		ADosimeter* Spawn(const FVector& Location) { return World->SpawnActor<ADosimeter>(ADosimeter::StaticClass(), FTransform(Location)); }

		UWorld* World = nullptr;
		AKRRadioactivitySubsystem* Subsystem = nullptr;
		const TSubclassOf<UKRItemDescriptor> Pitchblende = LoadContentClass(TEXT("Items/Desc_Pitchblende"));
	};
}

TEST_F(Radiation, ExposureIsThePlainSumOfTheLivingEmitters)
{
	UKRRadiationSettings* const Settings = ChangeDefaults<UKRRadiationSettings>();
	Settings->mMaxIntensity = 1000.f;
	Settings->mMinRadiationThreshold = 0.f;
	OpenQuietMap();
	FRandomStream Random(3);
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
				// Each index touches just its own owner, but the calls reach the subsystem from
				// several threads at once. The sum below counts, for each owner, Round items in
				// slot 0 and one pair at the offset, so pairs of earlier rounds must not pile up.
				Subsystem->QueueRemoveEmitter(Owner, 0);
				Subsystem->QueueSetEmitter(Owner, Owner->GetRootComponent(), FVector::ZeroVector, Pitchblende, Round, 0);
				Subsystem->ClearEmitters(Owner);
				Subsystem->QueueSetEmitters(Owner, Owner->GetRootComponent(), { Offset, Offset }, { Pitchblende, Pitchblende }, 1, INDEX_NONE);
			});
		// The last owner dies with its calls still queued and must add nothing. Ten rounds leave
		// 50 owners, so Owners[Round] stays in range.
		Owners.Pop()->Destroy();
		if (Round % 3 == 0)
		{
			CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		}
		Tick();
		Owners[Round]->SetActorLocation(AnyPlace());
		Tick();

		double Sum = 0.0;
		FVector Direction = FVector::ZeroVector;
		const auto Add = [&](const FVector& Place, int32 Amount)
		{
			// The receiver stands at the origin, so Place gives both distance and direction.
			// Anything nearer than 1.5 m counts as 1.5 m. One item 10 m away gives 15 * exp(-0.2)
			// / (4 * pi * 100), about 0.0098.
			const double Metres = FMath::Max(Place.Size() / 100.0, 1.5);
			const double Intensity = Amount * 15.0 * FMath::Exp(-0.02 * Metres) / (4.0 * UE_DOUBLE_PI * Metres * Metres);
			Sum += Intensity;
			Direction += Place * Intensity;
		};
		for (const AActor* const Owner : Owners)
		{
			Add(Owner->GetActorLocation(), Round);
			Add(Owner->GetActorLocation() + Offset, 2);
		}
		// Amount is a share of the maximum intensity, which is 1000 here.
		EXPECT_NEAR(Receiver->Amount * 1000.0, Sum, Sum * 1e-4);
		EXPECT_TRUE(Receiver->Direction.Equals(Direction, 1.0));
	}
}

TEST_F(Radiation, ReceiversMayDieAndSpawnDuringTheirExposure)
{
	ChangeDefaults<UKRRadiationSettings>()->mMinDistanceToSource = 0.f;
	OpenQuietMap();
	ADosimeter *const First = Spawn(FVector::ZeroVector), *const Second = Spawn(FVector::ZeroVector), *const Third = Spawn(FVector::ZeroVector);
	ADosimeter* const Far = Spawn(FVector(20000, 0, 0));
	// Changes the set of receivers while the subsystem goes through it. Second dies before its
	// turn and must not be exposed.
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
	// Third sits right on its own emitter, so the amount is capped at 1 and the zero distance must
	// not turn the direction into NaN.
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
	FTestWorld& Server = Open();
	AKRCharacterPlayer* const Player = CastChecked<AKRCharacterPlayer>(Server.Join(TEXT("?Name=Ada"))->GetPawn());
	const auto HurtsAt = [&](const FVector& Location)
	{
		Player->TeleportTo(Location, FRotator::ZeroRotator, false, true);
		// Lets a second pass after the move, so that the health compared over the next two belongs
		// to the new place.
		Advance(1.0);
		const float Health = Player->GetHealthComponent()->GetCurrentHealth();
		Advance(2.0);
		return Player->GetHealthComponent()->GetCurrentHealth() < Health;
	};
	Advance(10.0, 0.25f);
	EXPECT_TRUE(HurtsAt(FVector(-20000, -29300, 100)));
	EXPECT_FALSE(HurtsAt(FVector(-20000, -28000, 100)));
	// Comes last, because the goods go along with the player and would spoil the check of a
	// harmless place.
	Player->GetInventory()->AddStack(FInventoryStack(5, Pitchblende));
	EXPECT_TRUE(HurtsAt(FVector(0, 0, 100)));
}
