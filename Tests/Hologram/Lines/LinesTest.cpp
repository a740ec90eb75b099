// Random lines of belts and pipelines that are built with the holograms, at the limits of what they accept.

#include "Buildables/KRBuildableCheatFluidSink.h"
#include "Buildables/KRBuildableCheatFluidSpawner.h"
#include "Buildables/KRBuildableCheatItemSpawner.h"
#include "Buildables/KRBuildableConveyorBelt.h"
#include "Buildables/KRBuildablePipeline.h"
#include "Buildables/KRBuildableSplitterSmart.h"
#include "Buildables/KRBuildableStorage.h"
#include "Buildables/KRDismantleInterface.h"
#include "Math/RandomStream.h"
#include "OneCore.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Player/KRPlayerState.h"
#include "Ports.h"
#include "RemoteBuilders.h"
#include "Resources/KRWildCardDescriptor.h"
#include "Rounds.h"

namespace
{
	/** Ada builds for nothing, with the gun of the server, so that no request has to travel. */
	class Lines : public FRemoteBuilders
	{
	public:
		Lines()
		{
			Unlock({ TEXT("Conveyors/Recipe_BeltSteel"), TEXT("Conveyors/Recipe_Splitter"), TEXT("Conveyors/Recipe_Merger"), TEXT("Conveyors/Recipe_Sorter"),
				TEXT("Pipes/Recipe_PipeTin"), TEXT("Pipes/Recipe_Valve") });
			Ada = AddBuilder(TEXT("?Name=Ada"));
			Ada.Gun = Ada.OnServer;
			Server->GetFirstPlayerController()->GetPlayerState<AKRPlayerState>()->SetNoBuildCost(true);
		}

		/** Takes the next step of the placement in hand, and builds it if that was the last one. Returns null if it was not, or if it is refused. */
		template<class T = AKRBuildable> T* Click() { return Ada.Click() ? Ada.Build<T>() : nullptr; }

		/** Aims at a port from the side, so that no building stands in between. */
		void AimAtPort(const USceneComponent* Port) const
		{
			Gun->AimAt(Port->GetComponentLocation(), Port->GetComponentLocation() + Port->GetForwardVector() * 100 + FVector(0, 500, 200));
		}

		template<class T> T* Draw(const TCHAR* Recipe, const USceneComponent* From, const USceneComponent* To)
		{
			Gun->Hold(Recipe);
			AimAtPort(From);
			Ada.Click();
			AimAtPort(To);
			return Click<T>();
		}

		/** Drops an attachment into a random one of the belts or pipelines, often close to an end. Returns null if it is refused there. */
		template<class T> AKRBuildable* Drop(const TCHAR* Recipe)
		{
			const TArray<T*> Lines = FindStanding<T>(Server);
			T* const Line = Lines[Random.RandHelper(Lines.Num())];
			const float Offset = Random.FRand() * FMath::Min(Line->GetLength(), Random.FRand() < 0.3f ? 150.f : MAX_flt);
			FVector Location, Direction;
			Line->GetLocationAndDirectionAtOffset(Random.FRand() < 0.5f ? Offset : Line->GetLength() - Offset, Location, Direction);
			FHitResult Hit = HitOn(nullptr, Location, FVector::UpVector);
			Hit.HitObjectHandle = Line;

			AKRHologram* const Hologram = Gun->Hold(Recipe);
			RunHologramFrame(*Hologram, Hit, Gun->GetBuilderInventory());
			if (Hologram->GetActorForwardVector().X < 0) // A valve may point against the flow.
			{
				Hologram->Scroll(1);
				RunHologramFrame(*Hologram, Hit, Gun->GetBuilderInventory());
			}
			AKRBuildable* const Built = Click();
			return Built ? Built : Click(); // A valve takes a second step.
		}

		static UKRPipeConnectionComponent* PortOf(AActor* Building) { return Building->FindComponentByClass<UKRPipeConnectionComponent>(); }

		void DismantleAll()
		{
			for (TArray<AKRBuildable*> Left = FindStanding<AKRBuildable>(Server); !Left.IsEmpty(); Left = FindStanding<AKRBuildable>(Server))
			{
				IKRDismantleInterface::Execute_Dismantle(Left[0]);
			}
			Advance(1, 0.1f);
		}

		FRandomStream Random;
	};
}

TEST_F(Lines, AllItemsOfAFullBeltArriveAtItsPaceWhateverStandsInItOrIsTakenOut)
{
	UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
	const TCHAR* const Attachments[] = { TEXT("Conveyors/Recipe_Splitter"), TEXT("Conveyors/Recipe_Merger"), TEXT("Conveyors/Recipe_Sorter") };
	const FRounds Rounds(20);
	for (int32 Round = Rounds.First; Round < Rounds.End && !HasFailure(); ++Round)
	{
		SCOPED_TRACE(testing::Message() << "round " << Round);
		Random.Initialize(SeedOf(1000 * Round)); // Streams of neighbouring seeds begin alike.
		DismantleAll();

		auto* const Source = Put<AKRBuildableCheatItemSpawner>(TEXT("Creative/Build_ItemSpawner"), Site);
		Source->SetItemDescriptor(Clay);
		auto* const Store = Put<AKRBuildableStorage>(TEXT("Machines/Build_Granary"), Site + FVector(Random.FRandRange(800.f, 5000.f), 0, 0));
		UKRInventoryComponent* const Stored = Store->GetStorageInventory();
		Stored->AddStack(FInventoryStack(100000, LoadContentClass(TEXT("Items/Desc_TinPlate"))), true); // The belt waits until these are taken out.
		const auto* const Belt = Draw<AKRBuildableConveyorBelt>(TEXT("Conveyors/Recipe_BeltSteel"), GetOutput(Source), GetInput(Store));
		ASSERT_TRUE(Belt);
		const float Speed = Belt->GetSpeed();
		for (int32 NumLeft = Random.RandRange(1, 10); NumLeft > 0; --NumLeft)
		{
			if (auto* const Sorter = Cast<AKRBuildableSplitterSmart>(Drop<AKRBuildableConveyorBelt>(Attachments[Random.RandHelper(3)])))
			{
				Sorter->AddSortRule(FSplitterSortRule(UKRWildCardDescriptor::StaticClass(), 0));
			}
		}
		Advance(10000.f / Speed, 0.1f);

		// Some of them are taken out of the full belt.
		int32 NumItems = 0;
		for (AKRBuildableConveyorAttachment* const Each : FindStanding<AKRBuildableConveyorAttachment>(Server))
		{
			const bool bIsBetweenBelts = GetInput(Each)->GetConnectedBuildable()->IsA<AKRBuildableConveyorBelt>()
				&& GetOutput(Each)->GetConnectedBuildable()->IsA<AKRBuildableConveyorBelt>();
			if (bIsBetweenBelts && Random.FRand() < 0.8f)
			{
				IKRDismantleInterface::Execute_Dismantle(Each);
			}
			else
			{
				// The inventory of a sorter still holds what a belt has just taken from it. The refund leaves that out.
				TArray<FInventoryStack> Held;
				IKRDismantleInterface::Execute_GetDismantleRefund(Each, Held, true);
				for (const FInventoryStack& Stack : Held)
				{
					NumItems += Stack.NumItems;
				}
			}
		}
		IKRDismantleInterface::Execute_Dismantle(Source);
		for (const AKRBuildableConveyorBelt* const Each : FindStanding<AKRBuildableConveyorBelt>(Server))
		{
			NumItems += Each->GetItems().Num();
		}

		Stored->Empty();
		Advance(NumItems * FConveyorBeltItem::Spacing / Speed + 2.f);
		EXPECT_EQ(Stored->GetNumItems(Clay), NumItems);
	}
}

TEST_F(Lines, APipelineCarriesItsFullFlowUphillThroughAllValves)
{
	const FRounds Rounds(10);
	for (int32 Round = Rounds.First; Round < Rounds.End && !HasFailure(); ++Round)
	{
		SCOPED_TRACE(testing::Message() << "round " << Round);
		Random.Initialize(SeedOf(1000 * Round)); // Streams of neighbouring seeds begin alike.
		DismantleAll();

		auto* const Source = Put<AKRBuildableCheatFluidSpawner>(TEXT("Creative/Build_FluidSpawner"), Site);
		auto* const Sink = Put<AKRBuildableCheatFluidSink>(
			TEXT("Creative/Build_FluidSink"), Site + FVector(Random.FRandRange(1500.f, 4000.f), 0, Random.FRandRange(300.f, 900.f)), FRotator(0, 180, 0));
		const USceneComponent* const Ends[] = { PortOf(Source), PortOf(Sink) };
		const int32 From = Random.RandHelper(2);
		auto* const Pipe = Draw<AKRBuildablePipeline>(TEXT("Pipes/Recipe_PipeTin"), Ends[From], Ends[1 - From]);
		ASSERT_TRUE(Pipe);
		const float Limit = Pipe->GetFlowLimit();
		for (int32 NumLeft = Random.RandRange(2, 5); NumLeft > 0; --NumLeft)
		{
			Drop<AKRBuildablePipeline>(TEXT("Pipes/Recipe_Valve"));
		}

		// The full pipeline must set itself in motion.
		Source->SetPressure(20);
		Source->SetResourceType(LoadContentClass(TEXT("Items/Desc_Water")));
		Sink->SetEnabled(false);
		Advance(60, 0.1f);
		Sink->SetEnabled(true);
		Advance(30, 0.1f);
		EXPECT_NEAR(Sink->GetMeasuredSinkRate(), Limit, 0.1f * Limit);
	}
}
