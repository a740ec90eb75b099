/*
 * Drives a pipe sledge from a client and judges the outcome mainly by the actors that the server
 * then holds. The fixture seats Ada in a sledge spawned by the server and goes on only when her
 * own copy reports ready. A test turns her view, taps a mouse button and lets game time pass.
 * Sledge is the server's object and OwnSledge() the client's copy, so comparing them shows whether
 * the two machines agree.
 */
#include "Buildables/KRBuildablePipelineSupport.h"
#include "Gear.h"
#include "Hologram/KRPipelineHologram.h"
#include "Hologram/KRPipelineSupportHologram.h"
#include "PipeSledge.h"
#include "Pipes.h"

#include <limits>

class Sledges : public FGearFixture
{
public:
	const FVector Start = FVector(-9000, -7000, 0);

	void SetUp() override
	{
		Ada = Enter(TEXT("Ada"), Start + FVector(0, 300, 0));
		Sledge = (*Server)->SpawnActor<APipeSledge>(LoadContentClass(TEXT("Travel/Vehicle_PipeSledge")), FTransform(Start + FVector(0, 0, 300)));
		Advance(1.0);
		ASSERT_TRUE(Sledge->DriverEnter(Ada.OnServer));
		ASSERT_TRUE(AdvanceUntil([&] { return OwnSledge() && OwnSledge()->IsReadyToBuild(); }, 5));
	}

	APipeSledge* OwnSledge() const { return Cast<APipeSledge>(Ada.Client->GetPlayer()->GetPawn()); }

	/** Turns the driver's view to a place on the ground. */
	void AimAt(const FVector& Place)
	{
		// Turning the view can move the eye too, so each round measures anew from where the eye is
		// now.
		for (int32 Round = 0; Round < 5; ++Round)
		{
			FVector Eye;
			FRotator Rotation;
			Ada.Client->GetPlayer()->GetPlayerViewPoint(Eye, Rotation);
			Ada.Client->GetPlayer()->SetControlRotation((Place - Eye).Rotation());
			Advance(0.1);
		}
	}

	/** Sends a forged aim, as a client could. */
	void ForgeAim(const FHitResult& Hit) const
	{
		// ProcessEvent wants writable memory laid out like the function's parameters. This copy
		// serves as the whole block, which holds only while the hit is the sole parameter.
		FHitResult Arguments = Hit;
		Sledge->ProcessEvent(Sledge->FindFunctionChecked(TEXT("Server_UpdateHitResult")), &Arguments);
	}

	template<class T> static TArray<T*> FindAll(UWorld* World)
	{
		TArray<T*> Found;
		for (TActorIterator<T> It(World); It; ++It)
		{
			Found.Add(*It);
		}
		return Found;
	}

	FPlayer Ada;
	APipeSledge* Sledge = nullptr;
};

TEST_F(Sledges, ADriverAtAClientLaysOnePipelineAfterAnotherAndForgedAimsChangeNothing)
{
	const double NaN = std::numeric_limits<double>::quiet_NaN();
	EXPECT_EQ(FindAll<AKRBuildablePipelineSupport>(*Server).Num(), 1) << "The sledge starts on a support of its own.";
	for (int32 Number = 1; Number <= 3; ++Number)
	{
		const FVector Place = Start + FVector(Number * 2500, (Number % 2) * 800, 0);
		AimAt(Place);
		EXPECT_EQ(FindAll<AKRPipelineHologram>(*Ada.Client).Num(), 1) << "The driver sees the server's hologram.";
		// Not a number, a finite value whose square overflows a double, and an ordinary number
		// that lies ten kilometres from the origin.
		for (const FVector& Forged : { FVector(NaN, 0, 0), FVector(1e300, 0, 0), FVector(1e6, 0, 0) })
		{
			FHitResult Hit(nullptr, nullptr, Forged, FVector::UpVector);
			Hit.bBlockingHit = true;
			ForgeAim(Hit);
		}
		// No new aim is made after the forged ones: had one of them stuck, the counts or the place
		// below would be wrong.
		Tap(Ada, EKeys::LeftMouseButton);
		Advance(5.0);

		EXPECT_EQ(FindAll<AKRBuildablePipeline>(*Server).Num(), Number);
		EXPECT_EQ(FindAll<AKRBuildablePipelineSupport>(*Server).Num(), Number + 1);
		EXPECT_LT(FVector::Dist2D(Sledge->GetActorLocation(), Place), 700);
		EXPECT_NEAR(Sledge->GetActorLocation().Z, 0, 40) << "It has come down to the ground.";
		EXPECT_LT(FVector::Dist(Sledge->GetActorLocation(), OwnSledge()->GetActorLocation()), 100);
	}

	const TArray<AKRBuildablePipeline*> Pipelines = FindAll<AKRBuildablePipeline>(*Server);
	for (AKRBuildablePipeline* const Pipeline : Pipelines)
	{
		EXPECT_EQ(GetPipeNetwork(Pipeline), GetPipeNetwork(Pipelines[0]));
		EXPECT_FALSE(Pipeline->IsHidden());
	}
	for (const AKRBuildablePipeline* const Pipeline : FindAll<AKRBuildablePipeline>(*Ada.Client))
	{
		EXPECT_FALSE(Pipeline->IsHidden());
	}
}

TEST_F(Sledges, TheOtherKeyOnlyMovesItAndAnAimAtTheSkyDoesNothing)
{
	AimAt(Start + FVector(2500, 0, 0));
	Tap(Ada, EKeys::RightMouseButton);
	EXPECT_TRUE(FindAll<AKRPipelineHologram>(*Server).IsEmpty());
	Advance(5.0);
	EXPECT_TRUE(FindAll<AKRBuildablePipeline>(*Server).IsEmpty());
	// It halts 500 beyond the aim: 2500 becomes 3000.
	EXPECT_LT(FVector::Dist(Sledge->GetActorLocation(), Start + FVector(3000, 0, 0)), 150);

	const FVector Here = Sledge->GetActorLocation();
	AimAt(Here + FVector(1000, 0, 5000));
	Tap(Ada, EKeys::LeftMouseButton);
	Advance(1.0);
	EXPECT_LT(FVector::Dist(Sledge->GetActorLocation(), Here), 5);
	EXPECT_TRUE(FindAll<AKRBuildablePipeline>(*Server).IsEmpty());
}

TEST_F(Sledges, ADriverWhoGotOutDuringAMoveDoesNotTakeItUpMuchLater)
{
	AimAt(Start + FVector(4000, 0, 0));
	Tap(Ada, EKeys::RightMouseButton);
	Advance(0.3);
	Sledge->DriverLeave();
	Advance(5.0);
	// The move runs to its end without a driver, again 500 past the aim.
	EXPECT_LT(FVector::Dist2D(Sledge->GetActorLocation(), Start + FVector(4500, 0, 0)), 200);
	// Puts the empty sledge almost 5000 away from where that move ended. A client that still
	// followed the old move would show it far from the server's place.
	Sledge->SetActorLocation(Start + FVector(0, 2000, 100));
	Advance(1.0);
	ASSERT_TRUE(Sledge->DriverEnter(Ada.OnServer));
	Advance(5.0);
	ASSERT_NE(OwnSledge(), nullptr);
	EXPECT_LT(FVector::Dist(Sledge->GetActorLocation(), OwnSledge()->GetActorLocation()), 50);
}

TEST_F(Sledges, RecipesAreChosenInARoundAndNothingIsLeftWhenItIsDismantled)
{
	Sledge->SetRecipeFromIndex(-1);
	EXPECT_EQ(Sledge->GetRecipeIndex(), 1);
	// Past the end means the first recipe, not a remainder: 5 % 2 would give 1.
	Sledge->SetRecipeFromIndex(5);
	EXPECT_EQ(Sledge->GetRecipeIndex(), 0);

	Sledge->DriverLeave();
	IKRDismantleInterface::Execute_Dismantle(Sledge);
	Advance(3.0);
	EXPECT_TRUE(FindAll<AKRHologram>(*Server).IsEmpty());
	EXPECT_TRUE(FindAll<AKRBuildablePipelineSupport>(*Server).IsEmpty());
	EXPECT_TRUE(FindAll<AKRPipeBuilder>(*Server).IsEmpty());
}
