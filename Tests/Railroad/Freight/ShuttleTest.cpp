/*
 * Runs one train between two stations, carrying ore and water from full stores in the east to
 * empty ones in the west, and checks every second that the world's total has not changed. The
 * world is restarted at intervals, so the stores are remembered by place and looked up again when
 * the arrivals are counted.
 */
#include "Algo/Count.h"
#include "Belts.h"
#include "EngineUtils.h"
#include "FreightFixture.h"
#include "Machines.h"
#include "Pipes.h"
#include "Pipes/KRFluidBox.h"
#include "Pipes/KRFluidIntegrantInterface.h"

namespace
{
	class FreightShuttle : public FFreightFixture
	{
	public:
		/** Returns how many items of a class there are in inventories, on belts and in pipes. Fluids count in litres. */
		double Count(UClass* ItemClass) const
		{
			double Num = 0.0;
			for (TActorIterator<AActor> It(*World); It; ++It)
			{
				for (const UKRInventoryComponent* const Inventory : TInlineComponentArray<UKRInventoryComponent*>(*It))
				{
					Num += Inventory->GetNumItems(ItemClass);
				}
				if (const auto* const Belt = Cast<AKRBuildableConveyorBase>(*It))
				{
					Num += Algo::CountIf(Belt->GetItems(), [ItemClass](const FConveyorBeltItem& Item) { return Item.Item.ItemClass == ItemClass; });
				}
				auto* const Integrant = Cast<IKRFluidIntegrantInterface>(*It);
				if (Integrant && Integrant->GetFluidBox() && ItemClass == Water())
				{
					// The content is in cubic metres while inventories count litres, so 450 here
					// adds 450000.
					Num += Integrant->GetFluidBox()->Content * 1000.0;
				}
			}
			return Num;
		}
	};
}

// Nothing produces or uses up goods, so what is put in at the start is the total to expect at any
// moment, wherever it is on the way.
TEST_F(FreightShuttle, GoodsReachTheOtherStationWithoutGainOrLossAcrossSaves)
{
	constexpr int32 NumOre = 600;
	// More than the 300000 litres that fill one tank wagon, so the water takes more than one trip.
	constexpr float NumCubicMetres = 450.f;

	// The engine at the front of each direction stands at the station, so the two rows mirror each other.
	const FPlatformRow East = PlaceRow(*World, FVector(15000, 0, 0), FVector::ForwardVector, TEXT("SQO"));
	// The platforms are in the opposite order because the other engine leads here. The wagon at
	// the eastern 'Q' is the farther one in the west, where 'Q' comes second, so each wagon meets
	// the same kind of platform at both ends.
	const FPlatformRow West = PlaceRow(*World, FVector(-15000, 0, 0), -FVector::ForwardVector, TEXT("SOQ"));
	AKRBuildableRailroadTrack* const Line = LayTrack(*World, West.Entry, East.Entry);
	PowerTracks(Line);

	// A granary and a cistern at each end. The eastern ones are full.
	const auto PlaceStores = [&](const FPlatformRow& Row, int32 QuayIndex, bool bLoads)
	{
		AKRBuildableTrainPlatformCargo* const Quay = Row.GetCargo(QuayIndex);
		AKRBuildableTrainPlatformCargo* const Spout = Row.GetCargo(1 - QuayIndex);
		Quay->SetIsInLoadMode(bLoads);
		Spout->SetIsInLoadMode(bLoads);
		const FVector Aside = Quay->GetActorRightVector() * 4000.0;
		AKRBuildableStorage* const Granary = SpawnStorage(*World, Quay->GetActorLocation() + Aside, bLoads ? Ore() : nullptr, NumOre);
		AKRBuildable* const Cistern = SpawnBuilding(*World, TEXT("Pipes/Build_Cistern"), Spout->GetActorLocation() + Aside);
		UKRPipeConnectionComponent* const Tap = Cistern->FindComponentByClass<UKRPipeConnectionComponent>();
		if (bLoads)
		{
			SpawnBeltRun(*World, FastBelt, Granary->GetActorLocation(), { 800.f }, GetOutput(Granary), GetInput(Quay));
			LinkByPipe(Tap, FindComponent<UKRPipeConnectionComponent>(Spout, TEXT("Input0")));
			// Lets some time pass between linking the pipes and reading the network ID of the tap.
			Advance(0.5);
			AKRPipeSubsystem::Get(*World)->TrySetNetworkFluidDescriptor(Tap->GetPipeNetworkID(), Water());
			Cast<IKRFluidIntegrantInterface>(Cistern)->GetFluidBox()->Content = NumCubicMetres;
		}
		else
		{
			SpawnBeltRun(*World, FastBelt, Granary->GetActorLocation(), { 800.f }, GetOutput(Quay), GetInput(Granary));
			LinkByPipe(FindComponent<UKRPipeConnectionComponent>(Spout, TEXT("Output0")), Tap);
		}
		// Returns places, as pointers would not outlast the first restart.
		return TPair<FVector, FVector>(Granary->GetActorLocation(), Cistern->GetActorLocation());
	};
	PlaceStores(East, 0, true);
	const auto [GranaryPlace, CisternPlace] = PlaceStores(West, 1, false);
	Schedule(PlaceTrain(Line, 15000.f, TEXT("DHHd")), { East.Station, West.Station });

	const auto CountArrived = [&] { return FindBuildingAt<AKRBuildableStorage>(*World, GranaryPlace)->GetStorageInventory()->GetNumItems(Ore()); };
	const auto MeasureArrived = [&] { return Cast<IKRFluidIntegrantInterface>(FindBuildableAt(*World, CisternPlace))->GetFluidBox()->Content; };
	for (int32 Saves = 0; Saves < 8; ++Saves)
	{
		// Eight runs of 67 seconds make 536 in all, with the saves falling at different moments of
		// the journey.
		for (int32 Seconds = 0; Seconds < 67; ++Seconds)
		{
			Advance(1.0);
			// Ore is counted in whole items and must match exactly, while water may be off by 100
			// litres.
			ASSERT_EQ(Count(Ore()), NumOre) << Saves << ": " << Seconds;
			ASSERT_NEAR(Count(Water()), NumCubicMetres * 1000.0, 100.0) << Saves << ": " << Seconds;
		}
		World = &Restart(*World);
		// The restarted tracks are given power again so that the train can go on.
		PowerTracks(East.FindIn(*World).Station->GetRailroadTrack());
	}
	EXPECT_EQ(CountArrived(), NumOre);
	// More than one tank load has arrived, so the shuttle must have come back for a second.
	EXPECT_GT(MeasureArrived(), 300.f);
}
