/*
 * Plays four short scenes in which a player's hands change, and fails if the log receives a
 * warning or worse. The scenes share one player and one truck and run in order, so each starts
 * with the hands as the scene before left them. A fresh log listener covers one scene and the two
 * seconds after it.
 */
#include "Containers/StringConv.h"
#include "Equipment/KRBuildGun.h"
#include "HandsFixture.h"
#include "TruckPaths.h"

class OrdinaryPlay : public FHandsFixture
{};

TEST_F(OrdinaryPlay, ChangesOfTheHandsLogNoWarning)
{
	const FVector Dry(0, 5000, 0), Wet(1000, 7500, -300);
	const FPlayer Ada = Enter(TEXT("Ada"), Dry);
	Slot(Ada.OnServer, TEXT("Mallet"));
	AKRWheeledVehicle* const Truck = SpawnTruck(*Server, Dry - FVector(0, 2000, 0), 0);
	const auto TakeGun = [&]
	{
		Ada.Own->SetOverrideEquipment(Ada.Own->GetBuildGun());
		Advance(0.5);
		EXPECT_TRUE(Ada.OnServer->IsBuildGunEquipped());
	};
	const struct
	{
		const char* Name;
		TFunction<void()> Play;
	} Scenes[] = {
		{ "into the water and out again",
			[&]
			{
				TakeGun();
				MoveTo(Ada, Wet);
				Advance(2.0);
				EXPECT_FALSE(HeldBy(Ada.OnServer)->IsEquipped()) << "he swims";
				MoveTo(Ada, Dry);
				EXPECT_TRUE(HeldBy(Ada.OnServer)->IsEquipped());
			} },
		{ "another tool in the water",
			[&]
			{
				MoveTo(Ada, Wet);
				EXPECT_FALSE(HeldBy(Ada.OnServer)->IsEquipped());
				Tap(Ada, EKeys::Q);
				// Empties the active slot while the player swims, so the mallet that follows is
				// put into his hands under water and may be equipped only on land.
				HandsOf(Ada.OnServer).RemoveAllFromIndex(HandsOf(Ada.OnServer).GetActiveIndex());
				Slot(Ada.OnServer, TEXT("Mallet"));
				EXPECT_FALSE(HeldBy(Ada.OnServer)->IsEquipped()) << "he swims";
				MoveTo(Ada, Dry);
				EXPECT_TRUE(HeldBy(Ada.OnServer)->IsEquipped());
			} },
		{ "into a truck and out again",
			[&]
			{
				TakeGun();
				EXPECT_TRUE(Truck->DriverEnter(Ada.OnServer));
				Advance(2.0);
				Truck->DriverLeave(false);
			} },
		{ "B and X at once",
			[&]
			{
				// The gun taken out in the truck scene must be away by now, or the check after the
				// two keys would prove nothing.
				EXPECT_FALSE(Ada.OnServer->IsBuildGunEquipped());
				KeysOf(Ada).Press(EKeys::B);
				KeysOf(Ada).Press(EKeys::X);
				Tick();
				KeysOf(Ada).Release(EKeys::B);
				KeysOf(Ada).Release(EKeys::X);
				Advance(0.5);
				EXPECT_TRUE(Ada.OnServer->IsBuildGunEquipped());
			} },
	};
	for (const auto& Scene : Scenes)
	{
		const FLogLines Log;
		Scene.Play();
		Advance(2.0);
		for (const FLogLines::FLine& Line : Log.Get())
		{
			// A greater value means a less severe message, so warnings, errors and fatal errors
			// all fail.
			EXPECT_GT(Line.Verbosity, ELogVerbosity::Warning) << Scene.Name << ": " << TCHAR_TO_UTF8(*Line.Text);
		}
	}
}
