#include "AuditedPlay.h"
#include "Buildables/KRBuildableCheatItemSink.h"
#include "Buildables/KRBuildableManufacturerVariablePower.h"
#include "Buildables/KRBuildablePixelSign.h"
#include "Power/KRPowerInfoComponent.h"

namespace
{
	/** Plays the files of Plays/Workshop. Its endless stores make items out of nothing, so nobody accounts for those. */
	using Workshop = FAuditedPlay;
}

TEST_F(Workshop, APlayerUsesEachKindOfStoreBeltMachineAndSign)
{
	Server = &Open(FreeBuilding);
	Join(TEXT("Ada"));
	ASSERT_TRUE(Play({ TEXT("wait 1"), TEXT("play Plays/Workshop.txt"), TEXT("wait 8") }));

	const FFacts Built = CollectFacts(*Server);
	for (const char* const Fact : { "sign Label: 30", "sign Label: Ada", "sign Heading: Workshop" })
	{
		EXPECT_THAT(Built, testing::Contains(Fact));
	}
	EXPECT_GT(FindActor<AKRBuildableCheatItemSink>(*Server)->GetTotalItemsSunk(), 0);

	// The second trip hammer has taken over the settings of the first one.
	for (const double X : { 11000.0, 12200.0 })
	{
		EXPECT_EQ(FindBuildingAt<AKRBuildableFactory>(*Server, FVector(X, -7800, 0))->GetPendingPotential(), 1.5f);
	}
	EXPECT_GT(FindBuildingAt<AKRBuildableFactory>(*Server, FVector(14600, -7800, 0))->GetPendingProductionBoost(), 1.2f);
	for (UWorld* const World : { Server->Get(), Players.front().World.Get() })
	{
		const auto* const Mosaic = FindActor<AKRBuildablePixelSign>(World);
		EXPECT_GT(Mosaic->GetColorOfPixel(Mosaic->GetIndexOfHitPixel(FVector(4400, -2490, 140))).R, 0.5f);
	}

	// The kiln draws more power towards the end of its cycle.
	const auto* const Kiln = FindActor<AKRBuildableManufacturerVariablePower>(*Server);
	ASSERT_TRUE(AdvanceUntil([Kiln] { return Kiln->IsProducing() && Kiln->GetProductionProgress() < 0.1f; }, 120.0));
	const float Cold = Kiln->GetPowerInfo()->GetTargetConsumption();
	ASSERT_TRUE(AdvanceUntil([Kiln] { return Kiln->GetProductionProgress() > 0.8f; }, 60.0));
	EXPECT_GT(Kiln->GetPowerInfo()->GetTargetConsumption(), Cold + 5.f);
	ExpectSameWorld(Players.front().World);
}
