/*
 * Plays one build session as a joining player: he links two junctions with a clay pipe, upgrades
 * it to tin and cuts a pump into it. His clicks go through his own client, and after a Replicate
 * the checks read the server's buildings, his item counts and the gauge that his client shows. The
 * stages build on one another, so their order matters.
 */
#include "Builders.h"
#include "Buildables/KRBuildablePipelineFlowIndicator.h"
#include "Buildables/KRBuildablePipelinePump.h"
#include "NetworkAudit.h"
#include "PipeBuilders.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "Views.h"

namespace
{
	using PipeFitter = FPipeBuilders;
}

TEST_F(PipeFitter, RunsAPipeUpgradesItAndCutsAPumpInWithHisOwnKeys)
{
	constexpr const TCHAR* Clay = TEXT("Items/Desc_Clay");
	constexpr const TCHAR* Plate = TEXT("Items/Desc_TinPlate");
	const FVector Start = Site + FVector(-600, 0, 150);
	AKRBuildable* const West = Put(TEXT("Pipes/Build_Junction"), Start);
	AKRBuildable* const East = Put(TEXT("Pipes/Build_Junction"), Start + FVector(1200, 0, 0));
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Bo"));
	const FTestBuilder Bo(*this, Server, Client, Site + FVector(0, -900, 0));
	Bo.Give(Clay, 20);
	Bo.Give(Plate, 20);

	// The ports in line lie inside the housings, so he takes the ones at the sides, which face him.
	Bo.Choose(ClayPipeRecipe);
	for (AKRBuildable* const Junction : { West, East })
	{
		Bo.LookAt(PipePort(Junction, 3)->GetComponentLocation() + FVector(0, 20, 0));
		Bo.Click();
	}
	Replicate();
	const AKRBuildablePipeline* Pipe = Cast<AKRBuildablePipeline>(NeighbourAt(PipePort(West, 3)));
	ASSERT_TRUE(Pipe);
	const int32 Price = 2 * Pipe->GetDismantleRefundReturnsMultiplier();
	// This point lies 180 past the middle of the pipe. It is taken now because the upgrade puts
	// another pipe in this one's place, and the pump is aimed here as well.
	const FVector BesideGauge = Pipe->GetSplineComponent()->GetWorldLocationAtDistanceAlongSpline(Pipe->GetLength() / 2 + 180);
	EXPECT_EQ(Bo.Count(Clay), 20 - Price);

	Bo.Choose(TinPipeRecipe);
	Bo.LookAt(BesideGauge);
	Bo.Click();
	Replicate();
	Pipe = Cast<AKRBuildablePipeline>(NeighbourAt(PipePort(East, 3)));
	ASSERT_TRUE(Pipe);
	EXPECT_EQ(Pipe->GetFlowLimit(), 10.f);
	ASSERT_TRUE(Pipe->GetFlowIndicator()) << "The gauge of the old pipeline must make room.";
	const auto* const Gauge = Cast<AActor>(FindOnClient(Client, Pipe->GetFlowIndicator()));
	ASSERT_TRUE(Gauge);
	const TArray<float> Look = Gauge->FindComponentByClass<UKRColoredInstanceMeshProxy>()->GetInstanceCustomData();
	EXPECT_TRUE(Look.IsValidIndex(KRCustomDataIndex::HasPower) && Look[KRCustomDataIndex::HasPower] == 1) << "The gauge is lit.";
	// The upgrade hands back the whole price of the old pipe: 20 - Price + Price is 20 again.
	EXPECT_EQ(Bo.Count(Clay), 20);
	EXPECT_EQ(Bo.Count(Plate), 20 - Price);

	Bo.Choose(PumpRecipe);
	Bo.LookAt(BesideGauge);
	Bo.Click();
	Bo.Click();
	Replicate();
	const TArray<AKRBuildablePipelinePump*> Pumps = FindStanding<AKRBuildablePipelinePump>(Server);
	ASSERT_EQ(Pumps.Num(), 1);
	// The pump must touch the very pipes that meet the junctions, so that with two pipes in all
	// the line has no gap.
	EXPECT_EQ(NeighbourAt(PipePort(Pumps[0], 0)), NeighbourAt(PipePort(West, 3)));
	EXPECT_EQ(NeighbourAt(PipePort(Pumps[0], 1)), NeighbourAt(PipePort(East, 3)));
	EXPECT_EQ(FindStanding<AKRBuildablePipeline>(Server).Num(), 2);
	EXPECT_TRUE(NetworksMatchConnections(Server));
}
