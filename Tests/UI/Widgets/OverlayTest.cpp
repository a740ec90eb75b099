/*
 * Checks the text of the debug overlay, once on a client that has joined a server and once in a
 * standalone game. Each test opens its world, switches pages through the HUD class and reads the
 * text block named Lines in the overlay that the game instance holds. Text is matched by
 * substring, because the pages also hold values that change from run to run.
 */
#include "Buildings.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/TextBlock.h"
#include "Engine/GameInstance.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "GameFramework/PlayerController.h"
#include "KRGameInstance.h"
#include "UI/KRHUDBase.h"

class FDebugOverlay : public FBuildingFixture
{
public:
	static UKRDebugOverlayWidget& OverlayOf(const FTestWorld& World) { return *CastChecked<UKRGameInstance>(World.GetGameInstance())->GetDebugOverlayWidget(); }
	static FString TextIn(const FTestWorld& World) { return CastChecked<UTextBlock>(OverlayOf(World).GetWidgetFromName(TEXT("Lines")))->GetText().ToString(); }
	/** Returns the part of the text that is expected, or else the whole text. */
	static FString Find(const FTestWorld& World, const TCHAR* Expected) { return TextIn(World).Contains(Expected) ? Expected : TextIn(World); }
	static void Toggle(const FTestWorld& World, EDebugOverlayType Type) { AKRHUDBase::ToggleDebugOverlayWidget(World, Type); }
};

TEST_F(FDebugOverlay, EachPageShowsItsLinesAndIsUpdatedOnceASecondUntilItIsClosed)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
	Toggle(Client, EDebugOverlayType::DOT_Default);
	ASSERT_TRUE(OverlayOf(Client).IsInViewport());
	for (const TCHAR* const Line : { TEXT("Playing as Client\n"), TEXT("Current Net Speed: "), TEXT("Player Velocity: 0 km/h\n"), TEXT("Player Rules ("),
			 TEXT("Tutorial is Complete: True\n"), TEXT("Time of Day: "), TEXT("Is using legacy conveyor renderer: No") })
	{
		EXPECT_EQ(Find(Client, Line), Line);
	}

	const auto GetPlayTime = [&]
	{
		const FString Text = TextIn(Client);
		const int32 Start = Text.Find(TEXT("Session Play Time: "));
		// The label takes 19 of the 27 characters, which leaves 8 for the time.
		return Text.Mid(Start, 27);
	};
	const FString First = GetPlayTime();
	Advance(0.5);
	EXPECT_EQ(GetPlayTime(), First);
	// Together with the 0.5 s above this makes 2.1 s, more than the second between two updates.
	Advance(1.6);
	const FString Second = GetPlayTime();
	EXPECT_NE(Second, First);

	// A toggle to another type changes the page, while the type already shown closes the overlay.
	// So the list must not begin with the default page, and must end with it for the closing
	// toggle below.
	const TPair<EDebugOverlayType, const TCHAR*> Pages[] = {
		{ EDebugOverlayType::DOT_Story, TEXT("Message Cooldown 0.000000") },
		{ EDebugOverlayType::DOT_Options, TEXT("Current Graphics API: ") },
		{ EDebugOverlayType::DOT_ShoppingList, TEXT("SHOPPING LIST OBJECTS\nCOST") },
		{ EDebugOverlayType::DOT_OnlineInfo, TEXT("No online integration") },
		{ EDebugOverlayType(99), TEXT("Unsupported debug overlay type") },
		{ EDebugOverlayType::DOT_Default, TEXT("Session Play Time") },
	};
	for (const auto& [Type, Line] : Pages)
	{
		Toggle(Client, Type);
		EXPECT_EQ(Find(Client, Line), Line);
	}
	const FString Third = GetPlayTime();
	Toggle(Client, EDebugOverlayType::DOT_Default);
	EXPECT_FALSE(OverlayOf(Client).IsInViewport());
	Advance(3);
	EXPECT_EQ(GetPlayTime(), Third);
}

TEST_F(FDebugOverlay, ItShowsTheSpeedOfThePlayer)
{
	FTestWorld& World = Open(FString(), { NM_Standalone });
	FString Error;
	World.GetGameInstance()->CreateLocalPlayer(0, Error, true);
	Toggle(World, EDebugOverlayType::DOT_Default);
	// Velocity is in cm/s: 2777.78 cm/s are 27.7778 m/s, and times 3.6 that is 100 km/h.
	World.GetPlayer()->GetPawn<AKRCharacterPlayer>()->GetCharacterMovement()->Velocity = FVector(0, 2777.78, 0);
	// Updated by hand, as a tick of the world could brake the player before the text is read.
	OverlayOf(World).UpdateDebugOverlay();
	EXPECT_EQ(Find(World, TEXT("Player Velocity: 100 km/h\n")), TEXT("Player Velocity: 100 km/h\n"));
	EXPECT_EQ(Find(World, TEXT("Playing as Server\n")), TEXT("Playing as Server\n"));
}
