/*
 * Walks one client's player up to a slice of the building and vehicle classes and has each window
 * opened and closed from nine sides. The test sets the things out in a grid on the server and
 * moves the player's pawn there. Play then types commands into the player's pilot and advances
 * until it is idle. Server, player and transcript are shared by all the things of a slice.
 */
#include "Character/KRCharacterPlayer.h"
#include "Containers/StringConv.h"
#include "Drones/KRDroneVehicle.h"
#include "GameFramework/PlayerController.h"
#include "PlayFixture.h"
#include "PlayerReports.h"
#include "SweepFixture.h"
#include "UI/KRInteractWidget.h"

/** A player walks up to buildings and vehicles and opens their windows, by the commands of the client. */
class WindowSweep : public TSlicedSweep<FSweepFixture>
{
public:
	/** Returns whether the player gets through the lines. */
	bool Play(FPilotedPlayer& Player, const TArray<FString>& Lines)
	{
		// The same pilot serves every call, so only failures added after this point count against
		// these lines.
		const int32 NumFailures = Player.Pilot.GetNumFailures();
		for (const FString& Line : Lines)
		{
			Player.Pilot.Type(Line);
		}
		const auto GoOn = [&Player]
		{
			Player.Pilot.Tick(DefaultStep);
			return Player.Pilot.IsIdle();
		};
		return AdvanceUntil(GoOn) && Player.Pilot.GetNumFailures() == NumFailures;
	}
};

TEST_P(WindowSweep, WhoeverWalksUpToABuildingOrVehicleFromAnySideCanOpenIt)
{
	constexpr double Spacing = 7000.0, HeightOfCeiling = 400.0;
	constexpr int32 NumColumns = 5;
	FTestWorld& Server = Open(TEXT("?startloc=Meadow"));
	TArray<FString> Transcript;
	FPilotedPlayer Ada(JoinAt(Server, FVector(0, 0, 100), TEXT("?Name=Ada")), TEXT("Ada"), Transcript);
	TArray<UClass*> Classes = BuildingClasses.FilterByPredicate(
		[](const UClass* Class) { return Class->GetDefaultObject<AKRBuildable>()->GetInteractWidgetClass() != nullptr; });
	Classes.Append(VehicleClasses.FilterByPredicate([](const UClass* Class) { return !Class->IsChildOf<AKRDroneVehicle>(); })); // Drones have no window.
	Classes = TakeSlice(Classes);
	for (int32 Index = 0; Index < Classes.Num(); ++Index)
	{
		// Index 7 falls in column 2 of row 1, which gives X = -20000 + 14000 = -6000 and Y = 5000
		// + 7000 = 12000.
		const FVector Place(-20000.0 + Spacing * (Index % NumColumns), 5000.0 + Spacing * (Index / NumColumns), 0.0);
		const bool bIsVehicle = Classes[Index]->IsChildOf<AKRVehicle>();
		AActor* Thing = bIsVehicle ? SpawnVehicle(Server, Classes[Index], Place) : Build(Server, Classes[Index], Place);
		// A centre below zero means that the thing reaches down from its origin. Name and bounds
		// are read only after this, since Thing may be replaced.
		if (Thing->GetComponentsBoundingBox().GetCenter().Z < 0.0)
		{
			Thing->Destroy();
			Thing = Build(Server, Classes[Index], Place + FVector(0.0, 0.0, HeightOfCeiling)); // It hangs.
		}
		const FString Name = GetThingName(Thing);
		const FBox Bounds = Thing->GetComponentsBoundingBox();
		for (double Yaw = 0.0; Yaw < 360.0; Yaw += 40.0)
		{
			// Half the diagonal plus 500 lies outside the box at every yaw: extents of 300 and 400
			// give 500 + 500 = 1000 from the centre.
			const FVector Standpoint = Bounds.GetCenter() + FRotator(0.0, Yaw, 0.0).Vector() * (Bounds.GetExtent().Size2D() + 500.0);
			GetServerController(Ada.World)->GetPawn()->TeleportTo(FVector(Standpoint.X, Standpoint.Y, 100.0), FRotator::ZeroRotator);
			EXPECT_TRUE(Play(Ada, { TEXT("wait 0.5"), TEXT("walk to ") + Name, TEXT("open"), TEXT("close") }))
				<< TCHAR_TO_UTF8(*Name) << " from " << Yaw << " degrees: " << TCHAR_TO_UTF8(*Transcript.Last());
		}
	}
}

INSTANTIATE_TEST_SUITE_P(Slice, WindowSweep, testing::Range(0, NumSweepSlices));
