#include "Character/KRCharacterPlayer.h"
#include "Containers/StringConv.h"
#include "GameFramework/PlayerController.h"
#include "PlayFixture.h"
#include "PlayerReports.h"
#include "SweepFixture.h"
#include "UI/KRInteractWidget.h"

/** A player walks up to buildings and opens their windows, by the commands of the client. */
class WindowSweep : public TSlicedSweep<FSweepFixture>
{
public:
	/** Returns whether the player gets through the lines. */
	bool Play(FPilotedPlayer& Player, const TArray<FString>& Lines)
	{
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

TEST_P(WindowSweep, WhoeverWalksUpToABuildingFromAnySideCanOpenIt)
{
	constexpr double Spacing = 7000.0, HeightOfCeiling = 400.0;
	constexpr int32 NumColumns = 5;
	FTestWorld& Server = Open(TEXT("?startloc=Meadow"));
	TArray<FString> Transcript;
	FPilotedPlayer Ada(JoinAt(Server, FVector(0, 0, 100), TEXT("?Name=Ada")), TEXT("Ada"), Transcript);
	const TArray<UClass*> Classes = TakeSlice(
		BuildingClasses.FilterByPredicate([](const UClass* Class) { return Class->GetDefaultObject<AKRBuildable>()->GetInteractWidgetClass() != nullptr; }));
	for (int32 Index = 0; Index < Classes.Num(); ++Index)
	{
		const FVector Place(-20000.0 + Spacing * (Index % NumColumns), 5000.0 + Spacing * (Index / NumColumns), 0.0);
		AKRBuildable* Building = Build(Server, Classes[Index], Place);
		if (Building->GetComponentsBoundingBox().GetCenter().Z < 0.0)
		{
			Building->Destroy();
			Building = Build(Server, Classes[Index], Place + FVector(0.0, 0.0, HeightOfCeiling)); // It hangs.
		}
		const FString Name = GetThingName(Building);
		const FBox Bounds = Building->GetComponentsBoundingBox();
		for (const FVector& Side : { FVector(1, 0, 0), FVector(0, 1, 0), FVector(-1, 0, 0), FVector(0, -1, 0) })
		{
			const FVector Standpoint = Bounds.GetCenter() + Side * (Bounds.GetExtent() + FVector(500.0));
			GetServerController(Ada.World)->GetPawn()->TeleportTo(FVector(Standpoint.X, Standpoint.Y, 100.0), FRotator::ZeroRotator);
			EXPECT_TRUE(Play(Ada, { TEXT("wait 0.5"), TEXT("walk to ") + Name, TEXT("open"), TEXT("close") }))
				<< TCHAR_TO_UTF8(*Name) << " from " << TCHAR_TO_UTF8(*Side.ToString()) << ": " << TCHAR_TO_UTF8(*Transcript.Last());
		}
	}
}

INSTANTIATE_TEST_SUITE_P(Slice, WindowSweep, testing::Range(0, NumSweepSlices));
