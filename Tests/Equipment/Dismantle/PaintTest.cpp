/*
 * Drives the paint state of the build gun: a worker chooses a look, aims at a building on a
 * numbered spot and fires. The checks compare the building on the server (OnSpot) with what a
 * client sees (Describe with his world), and look at the goods left, the objections and the
 * previews. A look is a swatch, a finish, a pattern, a material or a skin; a material exchanges
 * the building for one of another class, while the others change it in place. Goods are clay first
 * and tin plate second. A test that leaves the paint state chooses a look again before it goes on
 * painting.
 */
#include "Buildables/KRBuildablePipeline.h"
#include "Buildables/KRBuildablePipelineFlowIndicator.h"
#include "Buildables/KRBuildablePixelSign.h"
#include "Components/StaticMeshComponent.h"
#include "Equipment/KRPaintDisqualifiers.h"
#include "Factory/KRSwatchGroup.h"
#include "Materials/MaterialInterface.h"
#include "Pipes.h"
#include "Player/KRPlayerController.h"
#include "Probes.h"
#include "SetValue.h"
#include "YardFixture.h"

namespace
{
	class Painting : public FYardFixture
	{
	protected:
		// Returns the first objection of the paint state, or null if it has none.
		static UClass* Objection(const FWorker& Worker)
		{
			const TArray<TSubclassOf<UKRConstructDisqualifier>> Disqualifiers = Worker.Painter().GetConstructDisqualifiers();
			return Disqualifiers.IsEmpty() ? nullptr : Disqualifiers[0].Get();
		}

		static AActor* FindPreview(const FWorker& Worker)
		{
			for (TActorIterator<AActor> It(Worker.World); It; ++It)
			{
				// The preview is a plain actor owned by the gun, so both conditions are needed to
				// tell it from the world's other actors.
				if (It->GetClass() == AActor::StaticClass() && It->GetOwner() == &Worker.Gun())
				{
					return *It;
				}
			}
			return nullptr;
		}

		/** Builds a pixel sign on the first spot, which faces the first worker. */
		const AKRBuildablePixelSign* PutMosaic()
		{
			const FTransform FacingAda(FRotator(0, 90, 0), Spot(0) + FVector(0, 0, 50));
			return SpawnBuilding<AKRBuildablePixelSign>(*Server, LoadContentClass(TEXT("Signs/Build_Mosaic")), FacingAda);
		}
		static int32 CountPainted(const AKRBuildablePixelSign& Mosaic)
		{
			int32 Num = 0;
			for (int32 Pixel = 0; Pixel < Mosaic.GetGridSize().X * Mosaic.GetGridSize().Y; ++Pixel)
			{
				// A pixel counts as painted when it is not black, so black paint would go
				// unnoticed here.
				Num += Mosaic.GetColorOfPixel(Pixel) != FLinearColor::Black;
			}
			return Num;
		}

		AKRBuildable* PutHouse(int32 SpotIndex) { return SpawnBuilding(*Server, TEXT("Buildables/Build_Stilthouse"), Spot(SpotIndex)); }

		void DismantleSpot(const FWorker& Worker, int32 SpotIndex)
		{
			// Leaves the gun in the dismantle state, so a look must be chosen before painting goes
			// on.
			Worker.Gun().GotoDismantleState();
			Aim(Worker, SpotIndex);
			FireToDismantle(Worker);
		}
	};
}

TEST_F(Painting, AClientPaintsAndExchangesActorsAndInstancesAndGetsEverythingBack)
{
	// Traced from { 10, 10 }: the finish costs 1 tin plate for each building, and the pattern 1
	// clay for the plinth alone, since the bollard does not take it. The exchange to tin returns 2
	// + 2 clay and 2 plates of finish and costs 4 + 4 plates, so { 9, 8 } becomes { 13, 2 }. The
	// way back returns the 8 plates for 4 clay, which gives { 9, 10 }.
	const struct
	{
		const TCHAR* Look;
		const TCHAR* Plinth;
		const TCHAR* Bollard;
		FGoods Carried;
	} Steps[] = {
		{ TEXT("Finish_Tinned"), TEXT("AdobePlinth Finish_Tinned"), TEXT("AdobeBollard Finish_Tinned"), { 10, 8 } },
		{ TEXT("Swatch_Slot3"), TEXT("AdobePlinth Swatch_Slot3"), TEXT("AdobeBollard Swatch_Slot3"), { 10, 10 } },
		{ TEXT("Pattern_Chevrons"), TEXT("AdobePlinth Swatch_Slot3 Pattern_Chevrons"), TEXT("AdobeBollard Swatch_Slot3"), { 9, 10 } },
		{ TEXT("Finish_Tinned"), TEXT("AdobePlinth Finish_Tinned Pattern_Chevrons"), TEXT("AdobeBollard Finish_Tinned"), { 9, 8 } },
		// An exchange refunds the old building and the finish that it loses.
		{ TEXT("Material_Tin"), TEXT("TinPlinth Swatch_Slot0 Pattern_Chevrons Material_Tin"), TEXT("TinBollard Swatch_Slot0 Material_Tin"), { 13, 2 } },
		{ TEXT("Material_Adobe"), TEXT("AdobePlinth Swatch_Slot0 Pattern_Chevrons Material_Adobe"), TEXT("AdobeBollard Swatch_Slot0 Material_Adobe"),
			{ 9, 10 } },
		{ TEXT("Pattern_None"), TEXT("AdobePlinth Swatch_Slot0 Material_Adobe"), TEXT("AdobeBollard Swatch_Slot0 Material_Adobe"), { 10, 10 } },
		{ TEXT("Finish_Tinned"), TEXT("AdobePlinth Finish_Tinned Material_Adobe"), TEXT("AdobeBollard Finish_Tinned Material_Adobe"), { 10, 8 } },
	};

	FWorker& Ada = Hire();
	Ada.Give({ 10, 10 });
	Put(TEXT("AdobePlinth"), 0);
	Put(TEXT("AdobeBollard"), 1);
	for (const auto& Step : Steps)
	{
		SCOPED_TRACE(testing::PrintToString(FString(Step.Look)));
		Paint(Ada, Step.Look, 0);
		Paint(Ada, Step.Look, 1);
		EXPECT_EQ(Describe(Ada.World, 0), Step.Plinth);
		EXPECT_EQ(Describe(Ada.World, 1), Step.Bollard);
		EXPECT_EQ(Ada.Carried(), Step.Carried);
	}

	DismantleSpot(Ada, 0);
	DismantleSpot(Ada, 1);
	EXPECT_EQ(Ada.Carried(), (FGoods{ 14, 10 }));
}

TEST_F(Painting, APoleShowsItsPaintAtTheClients)
{
	const FWorker& Ada = Hire();
	SpawnBuilding(*Server, TEXT("Conveyors/Build_Trestle"), Spot(0),
		[](AKRBuildable& New) { New.SetBuiltWithRecipe(LoadContentClass(TEXT("Conveyors/Recipe_Trestle"))); });
	Advance(4.0);
	Paint(Ada, TEXT("Swatch_Slot5"), 0);
	EXPECT_TRUE(OnSpot(0).Contains(TEXT("Swatch_Slot5")));
	EXPECT_EQ(Describe(Ada.World, 0), OnSpot(0));
}

TEST_F(Painting, AShotHitsWhatThePlayerHasTurnedToAlsoIfTheServerHearsLateOfIt)
{
	const FWorker& Ada = Hire();
	Put(TEXT("AdobeBollard"), 1);
	for (const TCHAR* const Name : { TEXT("AdobeBollard"), TEXT("AdobePlinth") })
	{
		SCOPED_TRACE(testing::PrintToString(FString(Name)));
		Put(Name, 7);
		Choose(Ada, TEXT("Swatch_Slot3"));
		Aim(Ada, 1);
		const FString Before = OnSpot(1);
		// Every packet is lost while she turns and fires, so the server still has her old aim when
		// the shot comes through at last.
		NetSockets::SetLocalConditions({ .Loss = 1.0 });
		Aim(Ada, 7);
		Fire(Ada);
		NetSockets::SetLocalConditions({});
		Advance(2.0);
		EXPECT_EQ(OnSpot(1), Before);
		EXPECT_TRUE(OnSpot(7).Contains(TEXT("Swatch_Slot3"))) << testing::PrintToString(OnSpot(7));
		DismantleSpot(Ada, 7);
	}
}

TEST_F(Painting, ABlockTakesItsNextPaintWhileTheAimRestsOnIt)
{
	FWorker& Ada = Hire();
	Ada.Give({ 20, 20 });
	Put(TEXT("AdobePlinth"), 0);
	Aim(Ada, 0);
	// The aim is not renewed between the shots. A material puts a different building under the
	// crosshair, and the next shot has to find it.
	for (const TCHAR* const LookName : { TEXT("Material_Tin"), TEXT("Swatch_Slot3"), TEXT("Material_Adobe"), TEXT("Finish_Tinned") })
	{
		Choose(Ada, LookName);
		Fire(Ada);
	}
	EXPECT_EQ(OnSpot(0), TEXT("AdobePlinth Finish_Tinned Material_Adobe"));
	EXPECT_EQ(Describe(Ada.World, 0), OnSpot(0));
}

TEST_F(Painting, AHotbarKeyTakesTheGunOutReadyToPaint)
{
	FWorker& Ada = Hire();
	Put(TEXT("AdobePlinth"), 0);
	Ada.Character->GetKRPlayerController()->SetCustomizationShortcutOnIndex(Look(TEXT("Recipe_Swatch_Slot3")), 1);
	Ada.Keys.Tap(EKeys::X);
	Advance(0.5);
	ASSERT_FALSE(Ada.Character->IsBuildGunEquipped());

	Ada.Keys.Tap(EKeys::Two);
	Advance(0.5);
	Aim(Ada, 0);
	Fire(Ada);
	EXPECT_EQ(Describe(Ada.World, 0), TEXT("AdobePlinth Swatch_Slot3"));
}

TEST_F(Painting, TheTargetIsOutlinedAndTheReasonAgainstPaintingIsNamed)
{
	// She has 5 clay and no tin plate, so the finish is the one she cannot pay for. Swatch_Slot0
	// is what a new building wears already.
	const struct
	{
		const TCHAR* Look;
		int32 Spot;
		UClass* Objection;
	} Cases[] = {
		{ TEXT("Swatch_Slot3"), 0, nullptr },
		{ TEXT("Swatch_Slot0"), 0, UKRCDCustomizationAlreadyApplied::StaticClass() },
		{ TEXT("Finish_Tinned"), 0, UKRCDUnaffordable::StaticClass() },
		{ TEXT("Pattern_Chevrons"), 0, UKRCDInvalidCustomizationTarget::StaticClass() },
		{ TEXT("Pattern_None"), 1, UKRCDInvalidCustomizationTarget::StaticClass() },
		{ TEXT("Material_Adobe"), 0, UKRCDInvalidCustomizationTarget::StaticClass() },
		{ TEXT("Skin_Default"), 0, UKRCDInvalidCustomizationTarget::StaticClass() },
	};

	FWorker& Ada = Hire();
	Ada.Give({ 5, 0 });
	Put(TEXT("AdobeBollard"), 0);
	Put(TEXT("AdobePlinth"), 1);
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(testing::PrintToString(FString(Case.Look)));
		Aim(Ada, Case.Spot);
		Choose(Ada, Case.Look);
		EXPECT_EQ(Objection(Ada), Case.Objection);
		EXPECT_EQ(Ada.OutlineOf(Ada.Gun().GetHitResult().GetActor()), Case.Objection ? EOutlineColor::OC_RED : EOutlineColor::OC_HOLOGRAMLINE);
		// Shots with an objection are fired to show that they change nothing. The allowed one is
		// not, as it would repaint the bollard for the later cases.
		if (Case.Objection)
		{
			Fire(Ada);
		}
	}
	EXPECT_EQ(OnSpot(0), TEXT("AdobeBollard Swatch_Slot0"));
	EXPECT_EQ(Ada.Carried(), (FGoods{ 5, 0 }));
}

TEST_F(Painting, TheCustomColorPaintsATargetAgainOnlyAfterAnotherOne)
{
	FWorker& Ada = PlayAlone();
	AKRBuildable* const Bollard = Put(TEXT("AdobeBollard"), 0);
	Put(TEXT("AdobeBollard"), 1);
	const auto MixAndPaint = [&](const FLinearColor& Color, int32 SpotIndex)
	{
		SetValue(Ada.Character->GetPlayerState(), TEXT("mCustomColorData"), FFactoryCustomizationColorSlot{ .PrimaryColor = Color });
		Aim(Ada, SpotIndex);
		Fire(Ada);
		// Returns the colour of the bollard on spot 0, whichever spot was painted.
		return Bollard->GetCustomizationData_Native().OverrideColorData.PrimaryColor;
	};

	Choose(Ada, TEXT("Swatch_Custom"));
	EXPECT_EQ(MixAndPaint(FLinearColor::Red, 0), FLinearColor::Red);
	// The swatch is the same as before, so a new colour in it does not count as a new paint.
	EXPECT_EQ(MixAndPaint(FLinearColor::Blue, 0), FLinearColor::Red);
	EXPECT_EQ(Ada.OutlineOf(Bollard), EOutlineColor::OC_RED);
	// A shot at another target in between is what lets the first one take blue.
	MixAndPaint(FLinearColor::Blue, 1);
	EXPECT_EQ(MixAndPaint(FLinearColor::Blue, 0), FLinearColor::Blue);
}

TEST_F(Painting, TheWheelTurnsThePatternRelativeToTheBuildingAndTurningCostsNothing)
{
	const struct
	{
		int32 Scroll;
		uint8 Stored;
	} Steps[] = { { 0, 1 }, { 1, 0 }, { 2, 2 }, { 1, 3 }, { 1, 1 }, { -1, 2 }, { MAX_int32, 1 }, { MIN_int32, 2 } };

	FWorker& Ada = Hire();
	// Eight shots are fired with 2 clay. The pattern costs 1 once, and each turn after that is
	// free, so 1 is left.
	Ada.Give({ 2, 0 });
	Put(TEXT("AdobePlinth"), 0, 90.0);
	Choose(Ada, TEXT("Pattern_Chevrons"));
	Aim(Ada, 0);
	for (const auto& Step : Steps)
	{
		// Single steps go through the real wheel axis and the others straight to the gun. The
		// absolute value is taken in 64 bits, because that of MIN_int32 does not fit into 32.
		FMath::Abs<int64>(Step.Scroll) == 1 ? Ada.Keys.Move(EKeys::MouseWheelAxis, Step.Scroll) : Ada.Gun().Scroll(Step.Scroll);
		Advance(0.2);
		EXPECT_EQ(Objection(Ada), nullptr);
		Fire(Ada);
		EXPECT_EQ(FindLightweights(*Server, ArchitectureClass(TEXT("AdobePlinth")))[0].CustomizationData.PatternRotation, Step.Stored) << Step.Scroll;
		EXPECT_EQ(Objection(Ada), UKRCDCustomizationAlreadyApplied::StaticClass());
	}
	EXPECT_EQ(Ada.Carried(), (FGoods{ 1, 0 }));
}

TEST_F(Painting, HeldFirePaintsWhatPassesTheFilterUntilTheStateIsLeft)
{
	FWorker& Ada = Hire();
	for (int32 Index = 0; Index < 4; ++Index)
	{
		Put(Index == 1 ? TEXT("TinBollard") : TEXT("AdobePlinth"), Index);
	}
	Choose(Ada, TEXT("Swatch_Slot3"));
	Aim(Ada, 0);
	// Filters by the plinth under the crosshair, so the tin bollard on spot 1 is passed over.
	Ada.Keys.Tap(EKeys::F);
	Ada.Keys.Press(EKeys::LeftMouseButton);
	for (int32 Index = 0; Index < 3; ++Index)
	{
		Aim(Ada, Index);
	}

	// The state ends with the key still down, so the held shot must not go on when painting is
	// chosen again.
	Ada.Gun().GotoMenuState();
	Ada.Keys.Release(EKeys::LeftMouseButton);
	Choose(Ada, TEXT("Swatch_Slot3"));
	Aim(Ada, 3);
	for (int32 Index = 0; Index < 4; ++Index)
	{
		EXPECT_EQ(OnSpot(Index).Contains(TEXT("Slot3")), Index % 2 == 0) << Index;
	}

	Aim(Ada, 1);
	Fire(Ada);
	EXPECT_EQ(OnSpot(1), TEXT("TinBollard Swatch_Slot3")) << "The filter ends with the state.";
}

TEST_F(Painting, PreviewsFollowTheAimAndEndWithTheState)
{
	FWorker& Ada = Hire();
	Ada.Give({ 0, 7 });
	PutHouse(0);
	Put(TEXT("AdobeBollard"), 3);
	Choose(Ada, TEXT("Swatch_Slot3"));
	AimAtSky(Ada);
	const UStaticMeshComponent* const Cabin = FindComponent<UStaticMeshComponent>(FindBuildableAt(Ada.World, Spot(0)), TEXT("Cabin"));
	const float OwnRed = Cabin->GetCustomPrimitiveDataFloat(KRCustomDataIndex::PrimaryColor);

	Aim(Ada, 0);
	EXPECT_NE(Cabin->GetCustomPrimitiveDataFloat(KRCustomDataIndex::PrimaryColor), OwnRed);
	// The swatch is previewed on the building itself, so moving on has to put its colour back.
	Aim(Ada, 3);
	EXPECT_EQ(Cabin->GetCustomPrimitiveDataFloat(KRCustomDataIndex::PrimaryColor), OwnRed);

	Choose(Ada, TEXT("Material_Tin"));
	ASSERT_TRUE(FindPreview(Ada));
	// A material is previewed by a separate actor on the same spot, one percent larger than the
	// bollard.
	EXPECT_TRUE(FindPreview(Ada)->GetActorTransform().Equals(FTransform(FQuat::Identity, Spot(3), FVector(1.01)), 0.1));
	EXPECT_EQ(FindComponent<UStaticMeshComponent>(FindPreview(Ada), TEXT("MainMesh"))->CustomDepthStencilValue, 2);
	Aim(Ada, 0);
	EXPECT_EQ(FindPreview(Ada), nullptr);

	Choose(Ada, TEXT("Skin_Festive"));
	ASSERT_TRUE(FindPreview(Ada));
	EXPECT_EQ(FindComponent<UStaticMeshComponent>(FindPreview(Ada), TEXT("Cabin"))->GetMaterial(0)->GetName(), TEXT("Mat_Festive"));
	EXPECT_EQ(Cabin->GetMaterial(0)->GetName(), TEXT("Mat_Painted"));

	// For listed classes the skin is shown on the building itself and not on a separate actor. The
	// look is chosen again to renew the preview.
	AKRBuildableSubsystem::Get(Ada.World.Get())->mPreviewSkinsOnBuildablesList.Add(AKRBuildable::StaticClass());
	Choose(Ada, TEXT("Skin_Festive"));
	EXPECT_EQ(FindPreview(Ada), nullptr);
	EXPECT_EQ(Cabin->GetMaterial(0)->GetName(), TEXT("Mat_Festive"));
	Ada.Gun().GotoMenuState();
	EXPECT_EQ(Cabin->GetMaterial(0)->GetName(), TEXT("Mat_Painted"));
	EXPECT_EQ(Ada.OutlineOf(Cabin->GetOwner()), EOutlineColor::OC_NONE);

	Paint(Ada, TEXT("Skin_Festive"), 0);
	EXPECT_EQ(OnSpot(0), TEXT("Stilthouse Swatch_Slot0 Skin_Festive"));
	Paint(Ada, TEXT("Skin_Default"), 0);
	EXPECT_EQ(OnSpot(0), TEXT("Stilthouse Swatch_Slot0"));
	EXPECT_EQ(Ada.Carried(), (FGoods{ 0, 7 }));
}

TEST_F(Painting, ABuildingThatIsPaintedSpotBySpotKeepsItsOwnSwatch)
{
	FWorker& Ada = Hire();
	AProbeBuilding* const Probe = SpawnBuilding<AProbeBuilding>(*Server, AProbeBuilding::StaticClass(), FTransform(Spot(0)));
	Paint(Ada, TEXT("Swatch_Slot3"), 0);
	ASSERT_EQ(Probe->PaintedSpots.Num(), 1);
	EXPECT_LT(FVector::Dist(Probe->PaintedSpots[0], Spot(0) + FVector(-50, 0, 50)), 20.0);
	EXPECT_EQ(Probe->GetCustomizationData_Native().SwatchDesc.Get(), Look(TEXT("Swatch_Slot0")));
}

TEST_F(Painting, AShotAtAPixelSignColoursOnePixelOnTheServer)
{
	FWorker& Ada = Hire();
	const AKRBuildablePixelSign* const Mosaic = PutMosaic();
	Advance(1);
	Paint(Ada, TEXT("Swatch_Slot3"), 0);
	EXPECT_EQ(CountPainted(*Mosaic), 1);
}

TEST_F(Painting, WhoDrawsALineOnAPixelSignOverASlowLineSeesItGrowSteadily)
{
	FWorker& Ada = Hire();
	const AKRBuildablePixelSign* const Mosaic = PutMosaic();
	Advance(1);
	Choose(Ada, TEXT("Swatch_Slot3"));
	NetSockets::SetLocalConditions({ .Delay = 0.2 });
	// The copy on Ada's client. Its count may stand still but must not drop when late news from
	// the server arrives.
	const AKRBuildablePixelSign* const Seen = FindBuildingAt<AKRBuildablePixelSign>(Ada.World, Mosaic->GetActorLocation());
	int32 NumPainted = 0;
	const auto LookAtPixel = [&](double Y)
	{
		Ada.LookAt(Mosaic->GetActorLocation() + FVector(0, Y, 5));
		Advance(0.1);
		EXPECT_GE(CountPainted(*Seen), NumPainted);
		NumPainted = CountPainted(*Seen);
	};
	LookAtPixel(-70);
	Ada.Keys.Press(EKeys::LeftMouseButton);
	for (double Y = -70; Y <= 70; Y += 10)
	{
		LookAtPixel(Y);
	}
	Ada.Keys.Release(EKeys::LeftMouseButton);
	Advance(1);
	// The sweep makes 15 stops, from -70 to 70 in steps of 10, and more than 10 pixels must have
	// taken paint.
	EXPECT_GT(CountPainted(*Mosaic), 10);
	EXPECT_EQ(CountPainted(*Seen), CountPainted(*Mosaic));
}

TEST_F(Painting, ShotsThatArriveInOneFrameExchangeOnceAndNeedTheCostAtThatMoment)
{
	FWorker& Ada = Hire();
	Ada.Give({ 0, 12 });
	Put(TEXT("AdobePlinth"), 0);
	Put(TEXT("AdobeBollard"), 1);
	Put(TEXT("AdobePlinth"), 2);
	Put(TEXT("AdobeBollard"), 3);
	Choose(Ada, TEXT("Material_Tin"));
	const auto FireThreeTimesAt = [&](int32 SpotIndex, const TFunction<void()>& JustBefore)
	{
		Aim(Ada, SpotIndex);
		// Runs after aiming and before the shots, with no tick between, so the server's aim can
		// point to something that has just gone.
		JustBefore();
		for (int32 Shot = 0; Shot < 3; ++Shot)
		{
			// Called three times on the server's own state within one frame. The first exchange
			// replaces the target, and the next two must neither charge nor refund again.
			Ada.ServerGun().GetPaintState()->Server_ExecutePrimaryFire();
		}
		return OnSpot(SpotIndex);
	};

	EXPECT_EQ(FireThreeTimesAt(0, [] {}), TEXT("TinPlinth Swatch_Slot0 Material_Tin"));
	EXPECT_EQ(FireThreeTimesAt(1, [] {}), TEXT("TinBollard Swatch_Slot0 Material_Tin"));
	EXPECT_EQ(FireThreeTimesAt(2, [&] { LightweightsOf(*Server).RemoveByInstanceIndex(ArchitectureClass(TEXT("AdobePlinth")), 1); }), TEXT(""));
	// The two exchanges have left { 4, 4 }, so without one plate the 4 for a tin bollard cannot be
	// paid.
	EXPECT_EQ(FireThreeTimesAt(3, [&] { Ada.Inventory().Remove(TinPlate(), 1); }), TEXT("AdobeBollard Swatch_Slot0"));
	EXPECT_EQ(Ada.Carried(), (FGoods{ 4, 3 }));
}

TEST_F(Painting, ARefundThatDoesNotFitLandsInACrate)
{
	FWorker& Ada = Hire();
	Ada.Give({ 0, 5 });
	// The plates come first, while there is room; the 2 clay of the old plinth then find none.
	Ada.FillInventory();
	Put(TEXT("AdobePlinth"), 0);
	Paint(Ada, TEXT("Material_Tin"), 0);
	EXPECT_EQ(Ada.Carried(), (FGoods{ 0, 1 }));
	EXPECT_EQ(InCrates(), (FGoods{ 2, 0 }));
}

TEST_F(Painting, PaintThatAWallPassesOnToItsReplacementIsRefundedOnce)
{
	FWorker& Ada = Hire();
	Ada.Give({ 10, 10 });
	Put(TEXT("GlazedWall"), 0);
	Paint(Ada, TEXT("Finish_Tinned"), 0);

	Ada.Gun().GotoBuildState(ArchitectureRecipe(TEXT("Wall")));
	Advance(0.2);
	// Control stays held while the new wall is placed over the old one, which replaces it and
	// hands on the finish.
	Ada.Keys.Press(EKeys::LeftControl);
	Aim(Ada, 0);
	Fire(Ada);
	Ada.Keys.Release(EKeys::LeftControl);
	ASSERT_EQ(OnSpot(0), TEXT("Wall Finish_Tinned"));

	Advance(2.0);
	DismantleSpot(Ada, 0);
	// The test puts the glazed wall there for nothing, so the gain over { 10, 10 } is its refund
	// of { 1, 2 }. Finish and new wall were paid for and come back once.
	EXPECT_EQ(Ada.Carried(), (FGoods{ 11, 12 })) << "He has gained only the glazed wall.";
}

TEST_F(Painting, ThePaintOfAPipelineIsNotRefundedAgainForItsGauge)
{
	FWorker& Ada = PlayAlone();
	Ada.Give({ 0, 1 });
	AKRBuildablePipeline* const Pipe = SpawnPipe(*Server, FVector(1000, -200, 200), FVector(1000, 1400, 200));
	// Without a recipe the pipe refunds nothing, so the single plate of the finish can be
	// followed.
	Pipe->SetBuiltWithRecipe(nullptr);
	Advance(2.0);
	AKRBuildable* const Gauge = Pipe->GetFlowIndicator();
	ASSERT_TRUE(Gauge);

	// Lies on the axis of the pipe, so the shot meets the pipe and the gauge takes its finish from
	// it.
	const FVector BesideGauge(1000, 0, 200);
	Choose(Ada, TEXT("Finish_Tinned"));
	LookAt(Ada, BesideGauge);
	Fire(Ada);
	ASSERT_EQ(Gauge->GetCustomizationData_Native().SwatchDesc.Get(), Look(TEXT("Finish_Tinned")));
	Choose(Ada, TEXT("Swatch_Slot3"));
	Pipe->SetActorEnableCollision(false); // The pipe hides the gauge from where he stands.
	LookAt(Ada, Gauge->GetActorLocation());
	ASSERT_EQ(Ada.Gun().GetHitResult().GetActor(), Gauge);
	Fire(Ada);
	EXPECT_EQ(Ada.Carried(), FGoods());

	Pipe->SetActorEnableCollision(true);
	Ada.Gun().GotoDismantleState();
	LookAt(Ada, BesideGauge);
	FireToDismantle(Ada);
	EXPECT_EQ(Ada.Carried(), (FGoods{ 0, 1 }));
}

TEST_F(Painting, ASwatchWithAPriceDoesNotBecomeTheDefaultOfNewBuildings)
{
	FWorker& Ada = Hire();
	for (const TCHAR* const Name : { TEXT("Swatch_Slot3"), TEXT("Finish_Tinned") })
	{
		// The free swatch is accepted first. The finish has a price, so it must not take its
		// place.
		CastChecked<AKRPlayerController>(Ada.World.GetPlayer())->SetDefaultSwatchForBuildableGroup(UKRSwatchGroup_Standard::StaticClass(), Look(Name));
	}
	Advance(0.3);
	Put(TEXT("AdobeBollard"), 0);
	EXPECT_EQ(OnSpot(0), TEXT("AdobeBollard Swatch_Slot3"));
}

TEST_F(Painting, AGuestWhoStopsPaintingLeavesThePreviewOfTheHost)
{
	// The host plays in the server's world, where the guest's gun exists too. Both guns thus have
	// to do with the same cabin.
	FWorker& Host = PlayAlone(NM_ListenServer);
	FWorker& Guest = Hire();
	const UStaticMeshComponent* const Cabin = FindComponent<UStaticMeshComponent>(PutHouse(0), TEXT("Cabin"));
	Advance(2.0);
	const float OwnRed = Cabin->GetCustomPrimitiveDataFloat(KRCustomDataIndex::PrimaryColor);
	for (const FWorker* const Worker : { &Guest, &Host })
	{
		Choose(*Worker, TEXT("Swatch_Slot3"));
		Aim(*Worker, 0);
	}

	Guest.Gun().GotoMenuState();
	Advance(0.3);
	EXPECT_NE(Cabin->GetCustomPrimitiveDataFloat(KRCustomDataIndex::PrimaryColor), OwnRed);
}

TEST_F(Painting, ACallToPaintIsObeyedOnlyIfPrimaryFireWouldDoTheSame)
{
	FWorker& Ada = Hire();
	AKRBuildable* const Bollard = Put(TEXT("AdobeBollard"), 0);
	Put(TEXT("AdobeBollard"), 1);
	Choose(Ada, TEXT("Swatch_Slot3"));
	Aim(Ada, 0);
	const auto Call = [&](const TCHAR* Swatch, int32 SpotIndex)
	{
		FFactoryCustomizationData Customization;
		Customization.SwatchDesc = Look(Swatch);
		// Must not reach the building, even with the call that is obeyed.
		Customization.ExtraData = { 7.f };
		Ada.Painter().Server_ExecutePaint(EPaintMode::EPM_Single, Customization, FindBuildableAt(Ada.World, Spot(SpotIndex)));
		Advance(0.2);
	};

	// First the right swatch on the wrong building, then the wrong swatch on the right one.
	Call(TEXT("Swatch_Slot3"), 1);
	Call(TEXT("Swatch_Custom"), 0);
	EXPECT_EQ(OnSpot(0), TEXT("AdobeBollard Swatch_Slot0"));
	EXPECT_EQ(OnSpot(1), TEXT("AdobeBollard Swatch_Slot0"));

	Call(TEXT("Swatch_Slot3"), 0);
	EXPECT_EQ(OnSpot(0), TEXT("AdobeBollard Swatch_Slot3"));
	EXPECT_TRUE(Bollard->GetCustomizationData_Native().ExtraData.IsEmpty());
}

TEST_F(Painting, ForgedCallsPaintNothing)
{
	FWorker& Ada = Hire();
	// One plate is enough for the finish, so a refusal below cannot be due to its price.
	Ada.Give({ 0, 1 });
	Put(TEXT("AdobeBollard"), 0);
	Choose(Ada, TEXT("Finish_Tinned"));
	Aim(Ada, 0);

	FFactoryCustomizationData Forged;
	Forged.SkinDesc = Look(TEXT("Skin_Festive"));
	Ada.Painter().Server_ExecutePaint(EPaintMode::EPM_Single, Forged, FindBuildableAt(Ada.World, Spot(0)));

	// This recipe is free and names no customization.
	Ada.Painter().Server_SetActiveRecipe(UKRCustomizationRecipe::StaticClass());
	Advance(0.2);
	Fire(Ada);

	Choose(Ada, TEXT("Finish_Tinned"));
	Ada.Gun().GotoMenuState();
	Advance(0.2);
	// The look was chosen again, so only the state that was left stands against this shot.
	Ada.Painter().Server_ExecutePrimaryFire();
	Advance(0.2);

	EXPECT_EQ(OnSpot(0), TEXT("AdobeBollard Swatch_Slot0"));
	EXPECT_EQ(Ada.Carried(), (FGoods{ 0, 1 }));
}
