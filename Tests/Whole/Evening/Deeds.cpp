/*
 * Turns the things that a player may do in an evening into lines of text commands, picked at
 * random to suit what stands around him. A deed looks mostly at the server's world, chooses a
 * target and returns the lines to play, or an empty list if the deed is not possible now. The
 * lines are not carried out here. What does happen at once is done on the server: Bring moves the
 * player's body, and Fight may put a boar into the world. Random drives the choices, Form keeps
 * which variant was chosen, and the two track deeds leave a test in HasEffect. The order within a
 * deed matters, because FindNear measures from where Bring has just put him.
 */
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildableCalendar.h"
#include "Buildables/KRBuildableDroneStation.h"
#include "Buildables/KRBuildableManufacturer.h"
#include "Buildables/KRBuildablePowerPole.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "Character/KRCharacterPlayer.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Drones/KRDroneStationInfo.h"
#include "EngineUtils.h"
#include "Equipment/KRJetPack.h"
#include "Evening.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "HandsFixture.h"
#include "Inventory/KRCentralStorageSubsystem.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "PlayerReports.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Progression/KRHardDrive.h"
#include "Progression/KRResearchManager.h"
#include "Progression/KRSchematic.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Railroad/KRTrainStationIdentifier.h"
#include "Resources/KREquipmentDescriptor.h"
#include "Resources/KRItemDescriptor.h"
#include "SampleFactory.h"
#include "WheeledVehicles/KRSavedWheeledVehiclePath.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "World/KRDropPod.h"

#include <algorithm>

// A row holds the words for the deed, the method that writes its lines and, for some, a test of
// the body. The test names the state that the deed aims at, such as hanging on the ladder or
// thrusting with the pack, which the lines themselves do not check. Rows may repeat: "uses a
// thing" stands here five times, and a pick by index meets it that much more often.
const std::vector<FDeed> FEvening::Deeds = {
	{ "strolls", &FEvening::Stroll },
	{ "visits a place", &FEvening::Visit },
	{ "builds", &FEvening::Build },
	{ "builds", &FEvening::Build },
	{ "strings a wire", &FEvening::Wire },
	{ "lays a belt", &FEvening::LayBelt },
	{ "lays a pipeline", &FEvening::LayPipeline },
	{ "lays a floor", &FEvening::LayFloor },
	{ "drafts a blueprint", &FEvening::DraftBlueprint },
	{ "builds a blueprint", &FEvening::BuildBlueprint },
	{ "dismantles", &FEvening::Dismantle },
	{ "dismantles a slab", &FEvening::DismantleSlab },
	{ "uses a thing", &FEvening::Use },
	{ "uses a thing", &FEvening::Use },
	{ "uses a thing", &FEvening::Use },
	{ "uses a thing", &FEvening::Use },
	{ "uses a thing", &FEvening::Use },
	{ "drives a truck", &FEvening::Drive },
	{ "drives a train", &FEvening::DriveTrain },
	{ "lays a track", &FEvening::LayTrack },
	{ "dismantles a track", &FEvening::DismantleTrack },
	{ "edits a time table", &FEvening::EditTimeTable },
	{ "keeps a path", &FEvening::KeepPath },
	{ "opens a drop pod", &FEvening::OpenDropPod },
	{ "drops and picks up", &FEvening::Drop },
	{ "equips", &FEvening::Equip },
	{ "dies", &FEvening::Die },
	{ "paints", &FEvening::Paint },
	{ "plays with his keys", &FEvening::PressKeys },
	{ "plays with his keys", &FEvening::PressKeys },
	{ "does something small", &FEvening::DoSomethingSmall },
	{ "climbs a ladder", &FEvening::Climb,
		[](const AKRCharacterPlayer& Body) { return Body.GetKRMovementComponent()->IsInCustomMode(ECustomMovementMode::CMM_Ladder); } },
	{ "rides through the tube", &FEvening::RideTube, [](const AKRCharacterPlayer& Body) { return Body.GetKRMovementComponent()->IsInHyperPipe(); } },
	{ "rides along a wire", &FEvening::RideWire, [](const AKRCharacterPlayer& Body) { return Body.GetKRMovementComponent()->IsOnZipline(); } },
	{ "rides on a roof", &FEvening::RideRoof, &FEvening::IsOnRoof },
	{ "flies with a jet pack", &FEvening::FlyWithJetPack,
		[](const AKRCharacterPlayer& Body)
		{
			// The slot may be empty or hold something else for the back. Cast gives null in both
			// cases, so the next line has to test Pack before it asks for the thrust.
			const AKRJetPack* const Pack = Cast<AKRJetPack>(Body.GetEquipmentInSlot(EEquipmentSlot::ES_BACK));
			return Pack && Pack->IsThrusting();
		} },
	{ "fights", &FEvening::Fight },
	{ "sends a drone", &FEvening::SendDrone },
};

namespace
{
	/** What players do at the windows of things, by the name of the thing. A bar parts several lines, and FillIn replaces the words in capitals. */
	const std::pair<const TCHAR*, const TCHAR*> WindowLines[] = {
		{ TEXT("Granary"), TEXT("take all") },
		{ TEXT("Granary"), TEXT("put ITEM") },
		{ TEXT("Granary"), TEXT("put N ITEM") },
		{ TEXT("Smelter"), TEXT("take all") },
		{ TEXT("Smelter"), TEXT("make Tin Plate") },
		{ TEXT("Smelter"), TEXT("put Tin Ore") },
		{ TEXT("Smelter"), TEXT("clock 50") },
		{ TEXT("Smelter"), TEXT("insert Quick Spring | clock 140") },
		{ TEXT("Smelter"), TEXT("insert Echo Stone | yield 120") },
		{ TEXT("Smelter"), TEXT("extract Quick Spring") },
		{ TEXT("Smelter"), TEXT("extract Echo Stone") },
		{ TEXT("Smelter"), TEXT("standby on") },
		{ TEXT("Smelter"), TEXT("standby off") },
		{ TEXT("Joiner"), TEXT("make Glazed Tile") },
		{ TEXT("Joiner"), TEXT("put ITEM") },
		{ TEXT("Joiner"), TEXT("take all") },
		{ TEXT("Tinker Bench"), TEXT("make Tin Can") },
		{ TEXT("Tinker Bench"), TEXT("put N Tin Plate") },
		{ TEXT("Tinker Bench"), TEXT("take all") },
		{ TEXT("Auger"), TEXT("take all") },
		{ TEXT("Auger"), TEXT("clock 70") },
		{ TEXT("Auger"), TEXT("insert Quick Spring | clock 150") },
		{ TEXT("Auger"), TEXT("extract Quick Spring") },
		{ TEXT("Lignite Furnace"), TEXT("put Lignite") },
		{ TEXT("Lignite Furnace"), TEXT("take all") },
		{ TEXT("Lignite Furnace"), TEXT("reset fuse") },
		{ TEXT("Sorter"), TEXT("sort none") },
		{ TEXT("Sorter"), TEXT("sort to 1 Clay") },
		{ TEXT("Cistern"), TEXT("drain part") },
		{ TEXT("Outhouse"), TEXT("put N ITEM") },
		{ TEXT("Outhouse"), TEXT("flush") },
		{ TEXT("HUB"), TEXT("pay Gas Fields") },
		{ TEXT("HUB"), TEXT("pay Signwriting") },
		{ TEXT("HUB"), TEXT("pay Hammers") },
		{ TEXT("HUB Bench"), TEXT("craft N Tin Plate") },
		{ TEXT("Hand Bench"), TEXT("craft N Tin Plate") },
		{ TEXT("Study Desk"), TEXT("research Clay Samples") },
		{ TEXT("Study Desk"), TEXT("research Surveyor's Satchel") },
		{ TEXT("Study Desk"), TEXT("read reel") },
		{ TEXT("Study Desk"), TEXT("reroll reel") },
		{ TEXT("Study Desk"), TEXT("learn LESSON") },
		{ TEXT("Midwinter Calendar"), TEXT("open day N") },
		{ TEXT("Midwinter Calendar"), TEXT("take all") },
		{ TEXT("HUB Storage"), TEXT("put N ITEM") },
		{ TEXT("Grinder"), TEXT("print 1 coupons") },
		{ TEXT("Grinder"), TEXT("take all") },
		{ TEXT("Kiosk"), TEXT("buy Bundle of Plates") },
		{ TEXT("Kiosk"), TEXT("buy Marsh Evenings") },
		{ TEXT("Kiosk"), TEXT("buy Tin Badge") },
		{ TEXT("Kiosk"), TEXT("take all") },
		{ TEXT("Sky Hoist"), TEXT("put Clay") },
		{ TEXT("Sky Hoist"), TEXT("put Tin Plate") },
		{ TEXT("Sky Hoist"), TEXT("take all") },
		{ TEXT("Sky Hoist"), TEXT("send shipment") },
		{ TEXT("Drafting Yard"), TEXT("save blueprint Kiln") },
		{ TEXT("Drafting Yard"), TEXT("load blueprint Kiln") },
		{ TEXT("Drafting Yard"), TEXT("clear blueprint") },
		{ TEXT("Mist Gate"), TEXT("link Away") },
		{ TEXT("Mist Gate"), TEXT("unlink") },
		{ TEXT("Mist Gate"), TEXT("refuel Peat") },
		{ TEXT("Far Gate"), TEXT("name Away") },
		{ TEXT("Dovecote"), TEXT("name Roost N") },
		{ TEXT("Dovecote"), TEXT("unpair") },
		{ TEXT("Dovecote"), TEXT("pair PORT") },
		{ TEXT("Dovecote"), TEXT("put N ITEM") },
		{ TEXT("Dovecote"), TEXT("take all") },
		{ TEXT("Wainhouse"), TEXT("name Yard N") },
		{ TEXT("Wainhouse"), TEXT("load") },
		{ TEXT("Wainhouse"), TEXT("unload") },
		{ TEXT("Wainhouse"), TEXT("put ITEM") },
		{ TEXT("Quay"), TEXT("load") },
		{ TEXT("Quay"), TEXT("unload") },
		{ TEXT("Quay"), TEXT("take all") },
		{ TEXT("Halt"), TEXT("name Stop N") },
		{ TEXT("Notice Board"), TEXT("write Heading Seen N times") },
		{ TEXT("Knife Switch"), TEXT("switch on") },
		{ TEXT("Knife Switch"), TEXT("switch off") },
		{ TEXT("Lamp Desk"), TEXT("light N in colour 2") },
		{ TEXT("Yard Lamp"), TEXT("light off") },
		{ TEXT("Yard Lamp"), TEXT("mix colour 2 of N 50 N") },
		{ TEXT("Dray Truck"), TEXT("refuel Lignite") },
		{ TEXT("Dray Truck"), TEXT("put ITEM") },
		{ TEXT("Dray Truck"), TEXT("take all") },
		{ TEXT("Lost Belongings"), TEXT("take all") },
		{ TEXT("Uplink"), TEXT("put N ITEM") },
		{ TEXT("Uplink"), TEXT("put ITEM") },
	};

	/** Lines that need nothing but the player himself. */
	const TCHAR* const SmallLines[] = { TEXT("say N o'clock"), TEXT("mix N 50 N"), TEXT("mark 500 N00 Camp"), TEXT("unmark Camp"), TEXT("highlight Camp"),
		TEXT("split N ITEM"), TEXT("scan for Tin Ore"), TEXT("drop ITEM"), TEXT("sort storage"), TEXT("press G"), TEXT("press E"), TEXT("look at N00 500 0"),
		TEXT("emote Wave"), TEXT("emote Bow"), TEXT("wear Tin Bell"), TEXT("wear Reed Hat"), TEXT("fetch 1 STORED"), TEXT("fetch N STORED"),
		TEXT("upload N ITEM"), TEXT("plant Torch Reed") };

	// PressKeys picks by index, so a repeated key comes up more often. W fills 3 of the 41 entries
	// and the left mouse button another 3, while Tab has one. Adding a key makes the others a
	// little rarer.
	const FKey Keys[] = { EKeys::W, EKeys::W, EKeys::W, EKeys::A, EKeys::S, EKeys::D, EKeys::SpaceBar, EKeys::SpaceBar, EKeys::LeftShift, EKeys::C, EKeys::E,
		EKeys::E, EKeys::B, EKeys::X, EKeys::K, EKeys::H, EKeys::Q, EKeys::F, EKeys::L, EKeys::P, EKeys::J, EKeys::R, EKeys::M, EKeys::Tab, EKeys::N, EKeys::G,
		EKeys::U, EKeys::T, EKeys::V, EKeys::LeftMouseButton, EKeys::LeftMouseButton, EKeys::LeftMouseButton, EKeys::RightMouseButton, EKeys::MiddleMouseButton,
		EKeys::One, EKeys::Two, EKeys::Three, EKeys::Escape, EKeys::Enter, EKeys::Z, EKeys::Y };
}

// Use asks this before it offers "take all" at a calendar. Days count from 1 up to and including
// the number of slots. A day counts if the calendar hands out its content and that content still
// has items, so a calendar that has been emptied gives false.
static bool HasGiftInOpenDay(const AKRBuildableCalendar& Calendar)
{
	bool bHasGift = false;
	for (int32 Day = 1; Day <= Calendar.GetNumberOfSlotsInCalendar(); ++Day)
	{
		// A new stack for each day, so that what was found on one day cannot be taken for the
		// content of the next.
		FInventoryStack Gift;
		bHasGift |= Calendar.GetContentOnSlot(Day, Gift) && Gift.HasItems();
	}
	return bHasGift;
}

// Writes a place as the lines "place" and "look at" want it, rounded to whole units: (-1850.4,
// 300.6, 80) becomes "-1850 301 80". Lines that take no height, such as "walk to", are formatted
// where they are needed.
static FString ToText(const FVector& Place)
{
	return FString::Printf(TEXT("%d %d %d"), FMath::RoundToInt32(Place.X), FMath::RoundToInt32(Place.Y), FMath::RoundToInt32(Place.Z));
}

// Collects the server's actors of one class within a distance of the player, measured in three
// dimensions and without the limit itself. They come in the order of the iterator, not by
// distance, so whoever needs the nearest has to sort or search, as PickPort and Drive do. The
// template is defined in this source file, so its uses have to stand where this definition can be
// seen.
template<class T> TArray<T*> FEvening::FindNear(FPilotedPlayer& Player, double Distance, TFunctionRef<bool(T&)> Condition)
{
	// His own machine may not know yet what stands where he has been brought.
	const AKRCharacterPlayer* const Body = FindBody(Player.Name);
	// Without a body on the server, his own machine's character has to do as the standpoint.
	const FVector Standpoint = Body ? Body->GetActorLocation() : Player.Pilot.GetCharacter().GetActorLocation();
	TArray<T*> Found;
	for (TActorIterator<T> It(Server->Get()); It; ++It)
	{
		// The distance is tested first, so Condition runs just for actors that are near enough.
		if (FVector::Dist(It->GetActorLocation(), Standpoint) < Distance && Condition(**It))
		{
			Found.Add(*It);
		}
	}
	return Found;
}

// Picks a place on the ground in a random direction from where the player's own machine shows him.
// MinDistance is not kept at the edge of the map: from X = 47500, a way of 900 straight along X
// leads to 48400, is cut to 48000 and ends only 500 away.
FVector FEvening::PickPlace(FPilotedPlayer& Player, double MinDistance, double MaxDistance)
{
	constexpr double EndOfMap = 48000.0;
	const FVector Standpoint = Player.Pilot.GetCharacter().GetActorLocation();
	// A rotation about the vertical axis alone gives a level direction of length 1, so the factor
	// is the distance itself. An angle of 90 and a distance of 900 give a way of 900 along Y.
	const FVector Way = FRotator(0.0, Random.FRandRange(0.f, 360.f), 0.0).Vector() * Random.FRandRange(float(MinDistance), float(MaxDistance));
	const FVector Place = Standpoint + Way;
	return FVector(FMath::Clamp(Place.X, -EndOfMap, EndOfMap), FMath::Clamp(Place.Y, -EndOfMap, EndOfMap), 0.0);
}

// Tells whether he is near the ladder, the tube or the line that the rides need. Build, Dismantle,
// LayPipeline, LayFloor and BuildBlueprint give up there. The box around the five points grows by
// Margin on all sides. Margin should stay above 1300, the farthest that these deeds ask PickPlace
// to go, or somebody outside the box could build right among the rides. A player without a body
// counts as outside.
bool FEvening::IsOnPlayground(const FPilotedPlayer& Player) const
{
	constexpr double Margin = 1500.0;
	const FBox Ground = FBox(TArray<FVector>{ Ladder, TubeStart, TubeEnd, LineStart, LineEnd }).ExpandBy(Margin);
	const AKRCharacterPlayer* const Body = FindBody(Player.Name);
	return Body && Ground.IsInside(Body->GetActorLocation());
}

// Returns the name of something he carries, or nothing if his pockets are empty. The pick is among
// stacks, so an item that fills three stacks has three chances. FillIn and Drop both watch for the
// empty name.
FString FEvening::PickBelonging(FPilotedPlayer& Player)
{
	TArray<FInventoryStack> Stacks;
	Player.Pilot.GetCharacter().GetInventory()->GetInventoryStacks(Stacks);
	return Stacks.IsEmpty() ? FString() : UKRItemDescriptor::GetItemName(PickOne(Stacks).Item.ItemClass).ToString();
}

FString FEvening::PickPort(FPilotedPlayer& Player)
{
	// No port is paired with itself, and he uses the nearest.
	TArray<AKRBuildableDroneStation*> Ports = FindNear<AKRBuildableDroneStation>(Player, SizeOfMap, [](AKRBuildableDroneStation&) { return true; });
	const AKRCharacterPlayer* const Body = FindBody(Player.Name);
	// TArray hands the predicate the ports themselves although it stores pointers. After this, the
	// port that he would use is at index 0.
	Ports.Sort([Body](const AKRBuildableDroneStation& A, const AKRBuildableDroneStation& B) { return A.GetDistanceTo(Body) < B.GetDistanceTo(Body); });
	TArray<FString> Names;
	// Starting at 1 leaves out the nearest port. Of three ports, two names remain, and with a
	// single port the result is empty, which makes FillIn drop the line.
	for (int32 Index = 1; Index < Ports.Num(); ++Index)
	{
		Names.Add(IKRBuildingTagInterface::Execute_GetBuildingTag(Ports[Index]->GetInfo()));
	}
	return Names.IsEmpty() ? FString() : PickOne(Names);
}

FString FEvening::PickStored()
{
	TArray<FItemAmount> Stored;
	AKRCentralStorageSubsystem::Get(Server->Get())->GetAllItemsFromCentralStorage(Stored);
	// The list may hold entries with an amount of 0. They have to go before the pick, or he would
	// be sent to fetch what is not there.
	Stored.RemoveAll([](const FItemAmount& Each) { return Each.Amount == 0; });
	return Stored.IsEmpty() ? FString() : UKRItemDescriptor::GetItemName(PickOne(Stored).ItemClass).ToString();
}

// Picks among all stations of the world by their names. Two stations may bear the same name, since
// players call them "Stop" and a digit, and that name then has two chances.
FString FEvening::PickStation()
{
	TArray<FString> Names;
	for (const AKRTrainStationIdentifier* const Station : TActorRange<AKRTrainStationIdentifier>(Server->Get()))
	{
		Names.Add(Station->GetStationName().ToString());
	}
	return Names.IsEmpty() ? FString() : PickOne(Names);
}

FString FEvening::PickPath()
{
	const TArray<TObjectPtr<AKRSavedWheeledVehiclePath>>& Paths = AKRVehicleSubsystem::Get(Server->Get())->GetSavedPaths();
	// The list holds object pointers, and the one that is picked may be null. Both that and an
	// empty list end in an empty name, so that "load path PATH" is given up in FillIn.
	const AKRSavedWheeledVehiclePath* const Path = Paths.IsEmpty() ? nullptr : PickOne(Paths).Get();
	return Path ? Path->mPathName : FString();
}

// Picks a lesson from the reels that have been read but not claimed. This asks the world of the
// player's own machine, while PickStored, PickStation and PickPath ask the server.
FString FEvening::PickLesson(FPilotedPlayer& Player)
{
	TArray<UKRHardDrive*> Reels;
	AKRResearchManager::Get(Player.World.Get())->GetUnclaimedHardDrives(Reels);
	TArray<TSubclassOf<UKRSchematic>> Lessons;
	for (const UKRHardDrive* const Reel : Reels)
	{
		Reel->GetSchematics(Lessons);
	}
	return Lessons.IsEmpty() ? FString() : UKRSchematic::GetSchematicDisplayName(PickOne(Lessons)).ToString();
}

// Puts the player's body on the server at a place, unless he is dead, limp, driving, in a portal,
// in a tube or on a wire. The result has to be checked: on false he is still where he was, and
// lines written for the new place would make no sense. A player on a ladder is not spared and gets
// moved. Most deeds let him wait first afterwards, until his own machine has followed.
bool FEvening::Bring(FPilotedPlayer& Player, const FVector& Place)
{
	AKRCharacterPlayer* const Body = FindBody(Player.Name);
	const bool bIsFree = Body && Body->IsAliveAndWell() && !Body->IsRagdolled() && !Body->GetDrivenVehicle() && !Body->IsInPortal()
		&& !Body->GetKRMovementComponent()->IsInHyperPipe() && !Body->GetKRMovementComponent()->IsOnZipline();
	if (bIsFree)
	{
		FHandsFixture::Place(Body, Place);
	}
	return bIsFree;
}

// Writes the lines that free the slot for a piece of gear and then put it on. What the slot holds
// is taken off first, even if it is the same gear: with a Pepperpot in hand, asking for a
// Pepperpot gives "unequip Pepperpot", "equip Pepperpot", "wait 0.5". Callers append what he does
// with it.
TArray<FString> FEvening::TakeUp(FPilotedPlayer& Player, const TCHAR* Gear)
{
	const EEquipmentSlot Kind = AKREquipment::GetEquipmentSlot(UKREquipmentDescriptor::GetEquipmentClass(FindItemClass(Gear)));
	TArray<FInventoryStack> Stacks;
	Player.Pilot.GetCharacter().GetEquipmentSlot(Kind)->GetInventoryStacks(Stacks);
	TArray<FString> Lines;
	for (const FInventoryStack& Stack : Stacks)
	{
		// AddUnique, because two stacks of the same item would otherwise give the same line twice.
		Lines.AddUnique(TEXT("unequip ") + UKRItemDescriptor::GetItemName(Stack.Item.ItemClass).ToString());
	}
	Lines.Append({ FString(TEXT("equip ")) + Gear, TEXT("wait 0.5") });
	return Lines;
}

TArray<FString> FEvening::Stroll(FPilotedPlayer& Player)
{
	const FVector Place = PickPlace(Player, 500.0, 2500.0);
	return { FString::Printf(TEXT("walk to %.0f %.0f"), Place.X, Place.Y) };
}

// Moves him to one of the places worth seeing, shifted by up to 300 along X and Y, so that two who
// get the same place need not stand in one spot. If Bring refuses, the deed is off.
TArray<FString> FEvening::Visit(FPilotedPlayer& Player)
{
	static const TArray<FVector> Places = { FVector(0, 0, 0), FVector(-1500, -8300, 0), FVector(14000, -18500, 0), FVector(31000, -11500, 0),
		FVector(38000, -18000, 0), FVector(42000, -9000, 0), FVector(-20000, 20000, 0), FVector(3000, 2000, 0), FVector(1500, -4000, 0), FVector(4000, 2300, 0),
		FVector(7000, 5500, 0), FVector(-6000, 7500, 0), FVector(36000, -4500, 0), FVector(6400, 8200, 0) };
	return Bring(Player, PickOne(Places) + FVector(Random.FRandRange(-300.f, 300.f), Random.FRandRange(-300.f, 300.f), 0.0)) ? TArray<FString>{ TEXT("wait 1") }
																															 : TArray<FString>();
}

// Lets him build one thing 500 to 900 units away. The last line waits until a thing of that name
// stands at that place, so a building that was refused shows up as a failure of the deed.
TArray<FString> FEvening::Build(FPilotedPlayer& Player)
{
	static const TArray<FString> Names = { TEXT("Smelter"), TEXT("Joiner"), TEXT("Granary"), TEXT("Mast"), TEXT("Depot"), TEXT("Cistern"), TEXT("Clay Slab"),
		TEXT("Wind Wheel"), TEXT("Tinker Bench"), TEXT("Lignite Furnace"), TEXT("Outhouse"), TEXT("Dray Truck"), TEXT("Wainhouse"), TEXT("Splitter") };
	if (IsOnPlayground(Player))
	{
		return {};
	}
	Form = PickOne(Names);
	const FVector Place = PickPlace(Player, 500.0, 900.0);
	return { TEXT("choose ") + Form, TEXT("place ") + ToText(Place), FString::Printf(TEXT("wait until at %.0f %.0f %s"), Place.X, Place.Y, *Form) };
}

// Joins two sockets of different buildings that have no wire between them yet. Both buildings only
// have to be within 1500 of him, so they may lie almost 3000 apart.
TArray<FString> FEvening::Wire(FPilotedPlayer& Player)
{
	TArray<const UKRPowerConnectionComponent*> Sockets;
	for (AKRBuildable* const Building : FindNear<AKRBuildable>(Player, 1500.0, [](AKRBuildable&) { return true; }))
	{
		for (const UKRPowerConnectionComponent* const Socket : TInlineComponentArray<UKRPowerConnectionComponent*>(Building))
		{
			// Full sockets take no further wire, and hidden ones are no target for the player.
			if (Socket->GetNumFreeConnections() > 0 && !Socket->IsHidden())
			{
				Sockets.Add(Socket);
			}
		}
	}
	if (Sockets.IsEmpty())
	{
		return {};
	}
	const UKRPowerConnectionComponent* const Start = PickOne(Sockets);
	TArray<UKRCircuitConnectionComponent*> Joined;
	Start->GetConnections(Joined);
	// Comparing the owners removes Start as well, so no wire leads back to its own building.
	// Sockets that Start is already joined to go too. If nothing else is left, there is no deed.
	Sockets.RemoveAll([&](const UKRPowerConnectionComponent* Each) { return Each->GetOwner() == Start->GetOwner() || Joined.Contains(Each); });
	return Sockets.IsEmpty() ? TArray<FString>()
							 : TArray<FString>{ TEXT("choose Tin Wire"), TEXT("place ") + ToText(Start->GetComponentLocation()),
								   TEXT("place ") + ToText(PickOne(Sockets)->GetComponentLocation()) };
}

// Takes down a named building within 1000 units. The pick is among buildings, but just the name
// goes into the line. With five masts and one smelter near, "look at Mast" is five times as
// likely, and which mast he looks at is left to whoever carries out the line.
TArray<FString> FEvening::Dismantle(FPilotedPlayer& Player)
{
	const TArray<AKRBuildable*> All = FindNear<AKRBuildable>(Player, 1000.0, [](AKRBuildable& Each) { return !GetThingName(&Each).IsEmpty(); });
	if (All.IsEmpty() || IsOnPlayground(Player))
	{
		return {};
	}
	return { TEXT("press X"), TEXT("look at ") + GetThingName(PickOne(All)), TEXT("press LeftMouseButton for 0.8"), TEXT("wait 0.3") };
}

// Slabs are read from the subsystem's instance data, since a search among actors such as FindNear
// does not list them. They are therefore aimed at by their coordinates and not by a name. Entries
// without a recipe are passed over.
TArray<FString> FEvening::DismantleSlab(FPilotedPlayer& Player)
{
	constexpr double Reach = 1000.0;
	const AKRCharacterPlayer* const Body = FindBody(Player.Name);
	TArray<FVector> Slabs;
	for (const auto& [Class, Lightweights] : AKRLightweightBuildableSubsystem::Get(Server->Get())->GetAllRuntimeInstanceData())
	{
		for (const FRuntimeBuildableInstanceData& Lightweight : Lightweights)
		{
			if (Body && Lightweight.HasRecipe() && FVector::Dist(Lightweight.Transform.GetLocation(), Body->GetActorLocation()) < Reach)
			{
				Slabs.Add(Lightweight.Transform.GetLocation());
			}
		}
	}
	return Slabs.IsEmpty()
		? TArray<FString>()
		: TArray<FString>{ TEXT("press X"), TEXT("look at ") + ToText(PickOne(Slabs)), TEXT("press LeftMouseButton for 0.8"), TEXT("wait 0.3") };
}

// Puts numbers and names in place of the words in capitals. "put N ITEM" becomes "put 4 ITEM" and
// then "put 4 Clay", and "mark 500 N00 Camp" becomes "mark 500 700 Camp". Case matters, or the
// small n of other words would be replaced too. The pickers run for all lines, whether their word
// occurs or not, so even "take all" has PickPort sort the ports.
FString FEvening::FillIn(FPilotedPlayer& Player, const TCHAR* Line)
{
	// The numbers come first, because a name may begin with an N.
	const FString Filled = FString(Line)
							   .Replace(TEXT("N "), *FString::Printf(TEXT("%d "), Random.RandRange(1, 9)), ESearchCase::CaseSensitive)
							   .Replace(TEXT(" N"), *FString::Printf(TEXT(" %d"), Random.RandRange(1, 9)), ESearchCase::CaseSensitive)
							   .Replace(TEXT("ITEM"), *PickBelonging(Player), ESearchCase::CaseSensitive)
							   .Replace(TEXT("STORED"), *PickStored(), ESearchCase::CaseSensitive)
							   .Replace(TEXT("STATION"), *PickStation(), ESearchCase::CaseSensitive)
							   .Replace(TEXT("PATH"), *PickPath(), ESearchCase::CaseSensitive)
							   .Replace(TEXT("PORT"), *PickPort(Player), ESearchCase::CaseSensitive)
							   .Replace(TEXT("LESSON"), *PickLesson(Player), ESearchCase::CaseSensitive);
	// A picker that found nothing leaves a gap, and "put 4 ITEM" ends as "put 4 " with a space.
	// The empty result tells the caller to give up. Just a gap at the end is noticed, so a word
	// that may stay empty has to come last in its line.
	return Filled.EndsWith(TEXT(" ")) ? FString() : Filled;
}

// Opens a thing near him and does there what one row of WindowLines says. He may first be brought
// to the village or the HUB. Then the names of the things around him decide which rows are
// possible, and one of those is picked, filled in and wrapped in walking, opening and closing.
TArray<FString> FEvening::Use(FPilotedPlayer& Player)
{
	static const FVector HubFront(-800, -400, 0);
	constexpr double ReachOnFoot = 1500.0, ReachOfNeighbours = 1000.0;
	// Half of the outcomes leave him where he is. If there were 9 village places, the choice would
	// run from 0 to 19: 0 to 8 are those places, 9 is the front of the HUB, and from 10 on he is
	// not moved.
	const int32 Choice = Random.RandHelper(2 * (NumVillagePlaces + 1));
	const FVector Place = Choice < NumVillagePlaces ? GetVillagePlace(Choice) + FVector(0.5 * VillageSpacing, 0, 0) : HubFront;
	const bool bIsBrought = Choice <= NumVillagePlaces && Bring(Player, Place);
	TSet<FString> Names, NamesOfGivers, NamesOfBoosted;
	for (AActor* const Thing : FindNear<AActor>(Player, bIsBrought ? ReachOfNeighbours : ReachOnFoot, [](AActor&) { return true; }))
	{
		Names.Add(GetThingName(Thing));
		const AKRBuildableManufacturer* const Machine = Cast<AKRBuildableManufacturer>(Thing);
		const AKRBuildableCalendar* const Calendar = Cast<AKRBuildableCalendar>(Thing);
		// Keeps "take all" away from things that are known to be empty. A calendar needs a gift in
		// an open day and a manufacturer something in its output. Other things are not examined
		// and count as givers. The sets hold names, so one full Smelter admits the row for
		// Smelters in general.
		if (Calendar ? HasGiftInOpenDay(*Calendar) : !Machine || !Machine->GetOutputInventory()->IsEmpty())
		{
			NamesOfGivers.Add(GetThingName(Thing));
		}
		// The same for "extract": a machine has to have something in its slots for boosts. Not
		// every factory has such an inventory, so the pointer is tested before its content.
		const AKRBuildableFactory* const Boosted = Cast<AKRBuildableFactory>(Thing);
		if (Boosted && Boosted->GetPotentialInventory() && !Boosted->GetPotentialInventory()->IsEmpty())
		{
			NamesOfBoosted.Add(GetThingName(Thing));
		}
	}
	TArray<int32> Possible;
	for (int32 Index = 0; Index < int32(std::size(WindowLines)); ++Index)
	{
		const auto& [Name, Line] = WindowLines[Index];
		const bool bTakesAll = FString(Line) == TEXT("take all"), bTakesShards = FString(Line).StartsWith(TEXT("extract"));
		// The kind of line decides which set has to contain the name. "extract Echo Stone" asks
		// for a boosted machine, but does not check that it is an Echo Stone that is inside.
		if ((bTakesAll ? NamesOfGivers : bTakesShards ? NamesOfBoosted : Names).Contains(Name))
		{
			Possible.Add(Index);
		}
	}
	if (Possible.IsEmpty())
	{
		return {};
	}
	// The pick is among rows, not among things. Near a Smelter with all its 10 rows and a Knife
	// Switch with 2, ten of twelve picks go to the Smelter.
	const auto& [Name, Line] = WindowLines[PickOne(Possible)];
	// Form gets the row before it is filled in, so it stays the same whatever numbers and items
	// are drawn.
	Form = FString(Name) + TEXT(", ") + Line;
	const FString Filled = FillIn(Player, Line);
	if (Filled.IsEmpty())
	{
		return {};
	}
	TArray<FString> Lines = { TEXT("wait 1"), FString(TEXT("walk to ")) + Name, TEXT("open") }, AtWindow;
	// One row may stand for several steps: "insert Quick Spring | clock 140" becomes two lines,
	// which are played in this order while the window is open.
	Filled.ParseIntoArray(AtWindow, TEXT(" | "));
	Lines.Append(AtWindow);
	Lines.Add(TEXT("close"));
	return Lines;
}

TArray<FString> FEvening::DoSomethingSmall(FPilotedPlayer& Player)
{
	Form = SmallLines[Random.RandHelper(int32(std::size(SmallLines)))];
	const FString Filled = FillIn(Player, *Form);
	return Filled.IsEmpty() ? TArray<FString>() : TArray<FString>{ Filled };
}

// Presses 3 to 10 random keys one after the other, without regard to what they do or which window
// they open. The same key may come twice.
TArray<FString> FEvening::PressKeys(FPilotedPlayer&)
{
	TArray<FString> Lines;
	for (int32 Left = Random.RandRange(3, 10); Left > 0; --Left)
	{
		const FString Key = Keys[Random.RandHelper(int32(std::size(Keys)))].ToString();
		// About half of the presses are mere taps, "for 0.0". The others last up to a second.
		Lines.Add(FString::Printf(TEXT("press %s for %.1f"), *Key, Random.RandHelper(2) ? Random.FRand() : 0.f));
	}
	return Lines;
}

// Lays a belt from a free output to a free input among the buildings within 2000 units. Ports that
// take any direction are left out, as they fit neither list. The output has to be placed first,
// because the belt runs from its first end to its second.
TArray<FString> FEvening::LayBelt(FPilotedPlayer& Player)
{
	TArray<FVector> Outputs, Inputs;
	for (AKRBuildable* const Building : FindNear<AKRBuildable>(Player, 2000.0, [](AKRBuildable&) { return true; }))
	{
		for (const UKRFactoryConnectionComponent* const Port : TInlineComponentArray<UKRFactoryConnectionComponent*>(Building))
		{
			if (!Port->IsConnected() && Port->GetDirection() != EFactoryConnectionDirection::FCD_ANY)
			{
				(Port->GetDirection() == EFactoryConnectionDirection::FCD_OUTPUT ? Outputs : Inputs).Add(Port->GetComponentLocation());
			}
		}
	}
	if (Outputs.IsEmpty() || Inputs.IsEmpty())
	{
		return {};
	}
	return { TEXT("choose Canvas Belt"), TEXT("place ") + ToText(PickOne(Outputs)), TEXT("place ") + ToText(PickOne(Inputs)) };
}

// Works like LayBelt for pipes, but needs no ports: an end without one goes to a place on the
// ground. Consumers are ends, and other ports except those that merely snap are starts, including
// those that let fluid pass both ways.
TArray<FString> FEvening::LayPipeline(FPilotedPlayer& Player)
{
	TArray<FVector> Outputs, Inputs;
	for (AKRBuildable* const Building : FindNear<AKRBuildable>(Player, 2000.0, [](AKRBuildable&) { return true; }))
	{
		for (const UKRPipeConnectionComponent* const Port : TInlineComponentArray<UKRPipeConnectionComponent*>(Building))
		{
			const EPipeConnectionType Type = Port->GetPipeConnectionType();
			if (!Port->IsConnected() && Type != EPipeConnectionType::PCT_SNAP_ONLY)
			{
				(Type == EPipeConnectionType::PCT_CONSUMER ? Inputs : Outputs).Add(Port->GetComponentLocation());
			}
		}
	}
	const FVector Start = Outputs.IsEmpty() ? PickPlace(Player, 300.0, 900.0) : PickOne(Outputs);
	const FVector End = Inputs.IsEmpty() ? PickPlace(Player, 300.0, 900.0) : PickOne(Inputs);
	return IsOnPlayground(Player) ? TArray<FString>()
								  : TArray<FString>{ TEXT("choose Clay Pipeline"), TEXT("place ") + ToText(Start), TEXT("place ") + ToText(End) };
}

// Drags a floor of slabs between two places. Each is picked anew, 500 to 900 units from him, so
// the corners may be up to 1800 apart or close together. The mode is changed before the first
// corner, since it decides what two places mean, and stepped once more when the floor is done.
TArray<FString> FEvening::LayFloor(FPilotedPlayer& Player)
{
	const FVector Start = PickPlace(Player, 500.0, 900.0);
	const FVector End = PickPlace(Player, 500.0, 900.0);
	return IsOnPlayground(Player)
		? TArray<FString>()
		: TArray<FString>{ TEXT("choose Clay Slab"), TEXT("next mode"), TEXT("place ") + ToText(Start), TEXT("place ") + ToText(End), TEXT("next mode") };
}

// Saves the blueprint that BuildBlueprint and the rows for the Drafting Yard know as Kiln. The
// three have to agree on this name.
TArray<FString> FEvening::DraftBlueprint(FPilotedPlayer& Player)
{
	if (!Bring(Player, DraftingYard + FVector(-1850, 300, 0)))
	{
		return {};
	}
	TArray<FString> Lines = { TEXT("wait 1") };
	// A building that belongs to a designer is already material for a blueprint, whoever has put
	// it there. Only if the yard is empty does he place a Smelter first, and puts the build gun
	// away before he turns to the window.
	if (FindNear<AKRBuildable>(Player, 3000.0, [](AKRBuildable& Each) { return Each.GetBlueprintDesigner() != nullptr; }).IsEmpty())
	{
		Lines.Append(
			{ TEXT("choose Smelter"), TEXT("place ") + ToText(DraftingYard + FVector(-700, 600, 100)), TEXT("wait 1"), TEXT("press B"), TEXT("wait 0.5") });
	}
	Lines.Append({ FString::Printf(TEXT("walk to %.0f %.0f"), DraftingYard.X - 1850, DraftingYard.Y),
		TEXT("look at ") + ToText(DraftingYard + FVector(-1640, 0, 80)), TEXT("open"), TEXT("save blueprint Kiln"), TEXT("close") });
	return Lines;
}

// Needs a saved Kiln on the server, so nothing comes of it until DraftBlueprint or somebody at the
// yard's window has saved one.
TArray<FString> FEvening::BuildBlueprint(FPilotedPlayer& Player)
{
	return IsOnPlayground(Player) || !AKRBlueprintSubsystem::Get(Server->Get())->FindBlueprintDescriptor(TEXT("Kiln"))
		? TArray<FString>()
		: TArray<FString>{ TEXT("choose blueprint Kiln"), TEXT("place ") + ToText(PickPlace(Player, 900.0, 1300.0)), TEXT("wait 1") };
}

TArray<FString> FEvening::Equip(FPilotedPlayer& Player)
{
	TArray<FInventoryStack> Stacks;
	Player.Pilot.GetCharacter().GetInventory()->GetInventoryStacks(Stacks);
	// Only equipment can be put on. The filter has to come before the test for an empty list, as
	// his pockets may be full of other things.
	Stacks.RemoveAll([](const FInventoryStack& Stack) { return !Stack.Item.ItemClass->IsChildOf<UKREquipmentDescriptor>(); });
	return Stacks.IsEmpty() ? TArray<FString>()
							: TArray<FString>{ TEXT("equip ") + UKRItemDescriptor::GetItemName(PickOne(Stacks).Item.ItemClass).ToString(), TEXT("wait 0.5"),
								  TEXT("press LeftMouseButton for 0.5"), TEXT("press SpaceBar for 1") };
}

// Drives the nearest truck without a driver for four seconds. He gets in with E, gives one random
// order, goes forward or back, and gets out with E again.
TArray<FString> FEvening::Drive(FPilotedPlayer& Player)
{
	const TArray<AKRWheeledVehicle*> All = FindNear<AKRWheeledVehicle>(Player, 3000.0, [](AKRWheeledVehicle& Each) { return !Each.GetDriver(); });
	if (All.IsEmpty())
	{
		return {};
	}
	// The smallest element exists because an empty list has returned above. The nearest is chosen
	// since the lines know the truck by its name alone, and the tank examined below should be that
	// of the truck he walks to.
	AKRWheeledVehicle& Nearest = **std::ranges::min_element(
		All, {}, [Body = FindBody(Player.Name)](const AKRWheeledVehicle* Each) { return Each->GetDistanceTo(Body); });
	const FString Name = GetThingName(&Nearest);
	static const TArray<FString> Orders = { TEXT("autopilot on"), TEXT("autopilot off"), TEXT("record path") };
	TArray<FString> Lines = { TEXT("walk to ") + Name };
	// Fuel has to go in before he takes the seat, as the window is opened from outside.
	if (Nearest.GetFuelInventory()->IsEmpty())
	{
		Lines.Append({ TEXT("open"), TEXT("refuel Lignite"), TEXT("close") });
	}
	// Among so many buildings, few places can be reached with a truck.
	Lines.Append({ TEXT("press E"), TEXT("wait until driving ") + Name, PickOne(Orders),
		FString(TEXT("press ")) + (Random.RandHelper(2) ? TEXT("W") : TEXT("S")) + TEXT(" for 4"), TEXT("press E"), TEXT("wait 1") });
	return Lines;
}

TArray<FString> FEvening::Drop(FPilotedPlayer& Player)
{
	const FString Item = PickBelonging(Player);
	return Item.IsEmpty() ? TArray<FString>()
						  : TArray<FString>{ TEXT("drop ") + Item, TEXT("wait 1"), TEXT("walk to ") + Item, TEXT("press E"), TEXT("wait 0.5") };
}

// Two times out of three nothing happens, because RandHelper(3) gives 0, 1 or 2 and just 0 goes
// on. The waits keep the order: he has to be dead before the click that brings him back, and alive
// before his next deed.
TArray<FString> FEvening::Die(FPilotedPlayer& Player)
{
	return Random.RandHelper(3) > 0
		? TArray<FString>()
		: TArray<FString>{ TEXT("Suicide"), TEXT("wait until dead"), TEXT("wait 2"), TEXT("press RightMouseButton"), TEXT("wait until alive") };
}

TArray<FString> FEvening::Paint(FPilotedPlayer& Player)
{
	const TArray<AKRBuildable*> All = FindNear<AKRBuildable>(
		Player, 1000.0, [](AKRBuildable& Each) { return !GetThingName(&Each).IsEmpty() && IKRColorInterface::Execute_GetCanBeColored(&Each); });
	static const TArray<FString> Paints = { TEXT("Ink"), TEXT("Moss") };
	const FString Chosen = PickOne(Paints);
	return All.IsEmpty() ? TArray<FString>()
						 : TArray<FString>{ TEXT("choose ") + Chosen, TEXT("look at ") + GetThingName(PickOne(All)), TEXT("press LeftMouseButton"),
							   TEXT("wait until painted ") + Chosen };
}

// Needs an engine without a driver within 2500 units. The two orders are picked independently and
// may be the same. Whatever they were, the autopilot is turned on before he leaves, so that the
// train is not left standing without one.
TArray<FString> FEvening::DriveTrain(FPilotedPlayer& Player)
{
	if (FindNear<AKRLocomotive>(Player, 2500.0, [](AKRLocomotive& Each) { return !Each.GetDriver(); }).IsEmpty())
	{
		return {};
	}
	static const TArray<FString> Orders = { TEXT("autopilot off"), TEXT("autopilot on"), TEXT("press W for 5"), TEXT("press S for 5"), TEXT("go to stop 1"),
		TEXT("cancel docking") };
	return { TEXT("walk to Drover Engine"), TEXT("press E"), TEXT("wait until driving Drover Engine"), PickOne(Orders), PickOne(Orders), TEXT("autopilot on"),
		TEXT("press E") };
}

// Adds a piece of track to a random end of the network. It closes a gap if a suitable open end
// lies ahead, and otherwise goes on in a slight curve or branches off. The player is put beside
// the middle of the new piece, from where he places both ends.
TArray<FString> FEvening::LayTrack(FPilotedPlayer& Player)
{
	constexpr double LongestGap = 6000.0, DistanceFromTrack = 700.0;
	using FEnd = UKRRailroadTrackConnectionComponent;
	TArray<FEnd*> Ends, OpenEnds;
	for (const AKRBuildableRailroadTrack* const Track : TActorRange<AKRBuildableRailroadTrack>(Server->Get()))
	{
		for (FEnd* const End : { Track->GetConnection(0), Track->GetConnection(1) })
		{
			Ends.Add(End);
			if (!End->IsConnected())
			{
				OpenEnds.Add(End);
			}
		}
	}
	if (Ends.IsEmpty())
	{
		return {};
	}
	// The condition covers both parts before the question mark. If open ends exist, half of the
	// picks come from them alone and the other half from all ends, which is how branches arise.
	FEnd* const Start = PickOne(OpenEnds.IsEmpty() || Random.RandHelper(2) ? Ends : OpenEnds);
	// Aside is Ahead turned by a quarter in the plane: (1, 0, 0) gives (0, 1, 0).
	const FVector Place = Start->GetComponentLocation(), Ahead = Start->GetForwardVector(), Aside(-Ahead.Y, Ahead.X, 0.0);
	// Somebody may have taken a piece out of a line.
	OpenEnds.RemoveAll(
		[&](const FEnd* Each)
		{
			// What remains can be joined to Start: it is on another track, not behind Start, and
			// at most 6000 away. Comparing the owners also removes Start itself, so the list may
			// become empty here.
			return Each->GetOwner() == Start->GetOwner() || FVector::DotProduct(Each->GetComponentLocation() - Place, Ahead) < 0.0
				|| FVector::Dist(Each->GetComponentLocation(), Place) > LongestGap;
		});
	// A branch has to leave the track that goes on there, without a sharp bend.
	const double Length = Random.FRandRange(3000.f, 5000.f);
	// The number is the way to the side for each unit ahead. A branch gets 0.35 to either side,
	// about 19 degrees, and an open end goes on with at most 0.3, about 17 degrees.
	const double Branching = Start->IsConnected() ? (Random.RandHelper(2) ? 0.35 : -0.35) : Random.FRandRange(-0.3f, 0.3f);
	// An open end that is left wins, and then Length and Branching go unused. Otherwise, with
	// Ahead along X, a Branching of 0.35 and a Length of 4000, the piece ends 4000 ahead and 1400
	// aside.
	const FVector End = !OpenEnds.IsEmpty() ? PickOne(OpenEnds)->GetComponentLocation() : Place + (Ahead + Aside * Branching) * Length;
	if (!Bring(Player, FVector((Place + End).X / 2.0, (Place + End).Y / 2.0, 0.0) + Aside * DistanceFromTrack))
	{
		return {};
	}
	// Counts connections, because a branch starts at an end that is connected already, where
	// asking whether it is connected would prove nothing. The pointer is weak, since somebody may
	// dismantle that track before the test is asked.
	HasEffect = [Start = TWeakObjectPtr<FEnd>(Start), NumBefore = Start->GetNumConnections()]
	{ return Start.IsValid() && Start->GetNumConnections() > NumBefore; };
	return { TEXT("wait 1"), TEXT("choose Tin Track"), TEXT("place ") + ToText(Place), TEXT("place ") + ToText(End), TEXT("wait 1") };
}

// Takes out one piece of track, standing 500 units beside its middle. Pieces that belong to a
// platform are left out. He looks at coordinates and not at a name, so that the piece that
// HasEffect watches is the one he aims at.
TArray<FString> FEvening::DismantleTrack(FPilotedPlayer& Player)
{
	constexpr double DistanceFromTrack = 500.0;
	using FTrack = AKRBuildableRailroadTrack;
	const auto IsOpen = [](const FTrack* Each) { return !Each->GetConnection(0)->IsConnected() || !Each->GetConnection(1)->IsConnected(); };
	TArray<FTrack*> Tracks = FindNear<FTrack>(Player, SizeOfMap, [](FTrack& Each) { return !Each.IsOwnedByPlatform(); });
	// Usually, the lines of the trains stay whole.
	if (Random.RandHelper(4) > 0)
	{
		Tracks.RemoveAll([&](const FTrack* Each) { return !IsOpen(Each); });
	}
	if (Tracks.IsEmpty())
	{
		return {};
	}
	FTrack* const Track = PickOne(Tracks);
	FVector Middle, Ahead;
	Track->GetWorldLocationAndDirectionAtDistance(Track->GetLength() / 2.f, Middle, Ahead);
	if (!Bring(Player, FVector(Middle.X, Middle.Y, 0.0) + FVector(-Ahead.Y, Ahead.X, 0.0) * DistanceFromTrack))
	{
		return {};
	}
	// A piece that is gone altogether and one that is marked as dismantled both count as success,
	// hence the weak pointer.
	HasEffect = [Track = TWeakObjectPtr<FTrack>(Track)] { return !Track.IsValid() || Track->GetIsDismantled(); };
	return { TEXT("wait 1"), TEXT("press X"), TEXT("look at ") + ToText(Middle), TEXT("press LeftMouseButton for 0.8"), TEXT("wait 1") };
}

TArray<FString> FEvening::EditTimeTable(FPilotedPlayer& Player)
{
	// "stop at STATION" stands three times among the 12 edits, so one in four adds a stop. That
	// weighs against the two edits that remove one.
	static const TCHAR* const Edits[] = { TEXT("stop at STATION"), TEXT("stop at STATION"), TEXT("stop at STATION"), TEXT("remove stop 1"),
		TEXT("remove stop 2"), TEXT("go to stop 1"), TEXT("go to stop 2"), TEXT("stop 1 for N"), TEXT("stop 2 for N"), TEXT("stop 1 loads ITEM"),
		TEXT("stop 2 unloads ITEM"), TEXT("name Train N") };
	constexpr double WalkingSpeed = 100.0, DistanceFromTrack = 350.0;
	// Engines that roll faster than walking pace are left out, because he is put beside the engine
	// and has to reach it on foot.
	const TArray<AKRLocomotive*> Waiting = FindNear<AKRLocomotive>(
		Player, SizeOfMap, [](AKRLocomotive& Each) { return !Each.GetDriver() && Each.GetTrain() && Each.GetVelocity().Size() < WalkingSpeed; });
	if (Waiting.IsEmpty())
	{
		return {};
	}
	const AKRLocomotive* const Engine = PickOne(Waiting);
	Form = Edits[Random.RandHelper(int32(std::size(Edits)))];
	const FString Filled = FillIn(Player, *Form);
	// The line is filled in first, so that he is not moved for an edit that comes to nothing. He
	// is then put on the ground, 350 to the right of the engine.
	if (Filled.IsEmpty()
		|| !Bring(Player, FVector(Engine->GetActorLocation().X, Engine->GetActorLocation().Y, 0.0) + Engine->GetActorRightVector() * DistanceFromTrack))
	{
		return {};
	}
	return { TEXT("wait 1"), TEXT("walk to Drover Engine"), TEXT("press E"), TEXT("wait until driving Drover Engine"), Filled, TEXT("autopilot on"),
		TEXT("press E") };
}

TArray<FString> FEvening::KeepPath(FPilotedPlayer& Player)
{
	constexpr double WalkingSpeed = 100.0, DistanceFromTruck = 400.0;
	const TArray<AKRWheeledVehicle*> Waiting = FindNear<AKRWheeledVehicle>(
		Player, SizeOfMap, [](AKRWheeledVehicle& Each) { return !Each.GetDriver() && Each.GetVelocity().Size() < WalkingSpeed; });
	if (Waiting.IsEmpty())
	{
		return {};
	}
	AKRWheeledVehicle* const Truck = PickOne(Waiting);
	// Saving needs a truck with a path to save, and even then loading is as likely. A saved path
	// is called "Loop 1" to "Loop 9", so names come again. Loading finds no name until a path has
	// been saved, and FillIn then gives up.
	Form = Truck->CanSavePath() && Random.RandHelper(2) ? TEXT("save path Loop N") : TEXT("load path PATH");
	const FString Filled = FillIn(Player, *Form);
	if (Filled.IsEmpty()
		|| !Bring(Player, FVector(Truck->GetActorLocation().X, Truck->GetActorLocation().Y, 0.0) + Truck->GetActorRightVector() * DistanceFromTruck))
	{
		return {};
	}
	const FString Name = GetThingName(Truck);
	return { TEXT("wait 1"), TEXT("walk to ") + Name, TEXT("press E"), TEXT("wait until driving ") + Name, Filled, TEXT("autopilot on"), TEXT("press E") };
}

// Opens a drop pod that still has something in it, wherever it is on the map, and takes what is
// inside. The steps depend on how far it already is: power is brought if it is missing, the seal
// is broken if it is closed, and an opened pod is just emptied.
TArray<FString> FEvening::OpenDropPod(FPilotedPlayer& Player)
{
	const TArray<AKRDropPod*> Pods = FindNear<AKRDropPod>(Player, SizeOfMap, [](AKRDropPod& Each) { return !Each.HasBeenLooted(); });
	if (Pods.IsEmpty())
	{
		return {};
	}
	const AKRDropPod* const Pod = PickOne(Pods);
	const FVector Place = Pod->GetActorLocation();
	if (!Bring(Player, FVector(Place.X - 600.0, Place.Y, 0.0)))
	{
		return {};
	}
	// Power matters only while the pod is closed and asks for power as its price. Pods with
	// another price go straight to "unseal".
	const bool bNeedsPower = !Pod->HasBeenOpened() && Pod->GetUnlockCost().CostType == EKRDropPodUnlockCostType::Power && !Pod->GetHasPower();
	Form = bNeedsPower ? TEXT("with power") : TEXT("");
	TArray<FString> Lines = { TEXT("wait 1") };
	if (bNeedsPower)
	{
		const FVector Wheel = Place - FVector(600, 800, 0);
		// Somebody else may have begun with it.
		constexpr double SizeOfWheel = 300.0;
		// A wheel within 300 units of the intended place is used instead of building a second one
		// into it. The wire is still drawn, as the other player may not have got that far.
		const auto IsWheel = [&Wheel](AKRBuildable& Each)
		{ return GetThingName(&Each) == TEXT("Wind Wheel") && FVector::Dist(Each.GetActorLocation(), Wheel) < SizeOfWheel; };
		if (FindNear<AKRBuildable>(Player, SizeOfMap, IsWheel).IsEmpty())
		{
			Lines.Append(
				{ TEXT("choose Wind Wheel"), TEXT("place ") + ToText(Wheel), FString::Printf(TEXT("wait until at %.0f %.0f Wind Wheel"), Wheel.X, Wheel.Y) });
		}
		Lines.Append({ TEXT("choose Tin Wire"), TEXT("place ") + ToText(Wheel + FVector(0, 0, 250)), TEXT("place ") + ToText(Place + FVector(0, 0, 100)),
			TEXT("press B"), TEXT("wait 1") });
	}
	Lines.Append({ FString::Printf(TEXT("walk to %.0f %.0f"), Place.X - 470.0, Place.Y), TEXT("look at ") + ToText(Place + FVector(0, 0, 80)), TEXT("open") });
	if (!Pod->HasBeenOpened())
	{
		Lines.Add(TEXT("unseal"));
	}
	Lines.Append({ TEXT("take all"), TEXT("close") });
	return Lines;
}

// Puts him 100 units in front of the ladder and lets him look at its rungs and walk into it.
// FindDifferentWorlds brings climbers back to this same spot.
TArray<FString> FEvening::Climb(FPilotedPlayer& Player)
{
	return Bring(Player, Ladder - FVector(100, 0, 0))
		? TArray<FString>{ TEXT("wait 0.5"), TEXT("look at ") + ToText(Ladder + FVector(0, 0, 160)), TEXT("press W for 3") }
		: TArray<FString>();
}

TArray<FString> FEvening::RideTube(FPilotedPlayer& Player)
{
	return Bring(Player, TubeStart - FVector(900, 0, 0))
		? TArray<FString>{ TEXT("wait 0.5"), TEXT("look at ") + ToText(TubeStart + FVector(0, 0, 150)), TEXT("press W for 3"), TEXT("wait 2") }
		: TArray<FString>();
}

TArray<FString> FEvening::RideWire(FPilotedPlayer& Player)
{
	if (!Bring(Player, LineStart + FVector(400, 0, 0)))
	{
		return {};
	}
	TArray<FString> Lines = TakeUp(Player, TEXT("Wire Trolley"));
	Lines.Append({ TEXT("look at ") + ToText(LineStart + FVector(900, 0, 600)), TEXT("press LeftMouseButton for 3") });
	return Lines;
}

// Whoever stands on a part of a vehicle rides on it. In the air there is no base, so a jump from
// the roof gives false for that moment. FindMisplacedPlayers uses this too, to take riders down.
bool FEvening::IsOnRoof(const AKRCharacterPlayer& Body)
{
	const UPrimitiveComponent* const Base = Body.GetMovementBase();
	return Base && Base->GetOwner()->IsA<AKRVehicle>();
}

TArray<FString> FEvening::RideRoof(FPilotedPlayer& Player)
{
	constexpr double WalkingSpeed = 100.0;
	// Two who touch each other on a fast truck push each other about, and their machines are corrected all the time.
	TSet<const AActor*> Taken;
	for (const FPilotedPlayer& Other : Players)
	{
		if (const AKRCharacterPlayer* const Body = FindBody(Other.Name); Body && IsOnRoof(*Body))
		{
			// IsOnRoof has just made sure that there is a base with an owner. The loop includes
			// the player himself, so a vehicle he already rides on is not picked again.
			Taken.Add(Body->GetMovementBase()->GetOwner());
		}
	}
	const TArray<AKRVehicle*> Rolling = FindNear<AKRVehicle>(
		Player, SizeOfMap, [&](AKRVehicle& Each) { return Each.GetVelocity().Size() > WalkingSpeed && !Taken.Contains(&Each); });
	if (Rolling.IsEmpty())
	{
		return {};
	}
	// The middle of the box's upper side is where he lands. The box is read right before he is
	// moved, because the vehicle rolls on.
	const FBox Bounds = PickOne(Rolling)->GetComponentsBoundingBox();
	return Bring(Player, FVector(Bounds.GetCenter().X, Bounds.GetCenter().Y, Bounds.Max.Z))
		? TArray<FString>{ TEXT("wait 4"), TEXT("press SpaceBar"), TEXT("wait 4") }
		: TArray<FString>();
}

TArray<FString> FEvening::FlyWithJetPack(FPilotedPlayer& Player)
{
	TArray<FString> Lines = TakeUp(Player, TEXT("Kettle Pack"));
	// The first press makes him jump. The second is held for two seconds in the air, which is what
	// sets off the thrust that the row in Deeds looks for.
	Lines.Append({ TEXT("use fuel 1"), TEXT("press SpaceBar"), TEXT("press SpaceBar for 2"), TEXT("wait 1") });
	return Lines;
}

TArray<FString> FEvening::Fight(FPilotedPlayer& Player)
{
	const TCHAR* const Foe = TEXT("Marsh Boar");
	// Looks from the character on his own machine. If no boar is found, one is put into the
	// server's world, 1000 to 1500 units away and a little above the ground.
	if (!FindNearestThing(Player.Pilot.GetCharacter(), Foe))
	{
		(*Server)->SpawnActor<AActor>(LoadContentClass(TEXT("Map/Char_MarshBoar")), FTransform(PickPlace(Player, 1000.0, 1500.0) + FVector(0, 0, 100)));
	}
	TArray<FString> Lines = TakeUp(Player, TEXT("Pepperpot"));
	Lines.Append({ TEXT("use ammunition Gravel Charge"), FString(TEXT("fight ")) + Foe });
	return Lines;
}

// Pairs one port with another and gives it what it lacks, a drone or fuel. The start has to be a
// port with a Y above 0, while any other port will do as the destination.
TArray<FString> FEvening::SendDrone(FPilotedPlayer& Player)
{
	// The port of the sample factory is only a destination.
	constexpr double EdgeOfVillage = 0.0;
	using FPort = AKRBuildableDroneStation;
	TArray<FPort*> Others = FindNear<FPort>(Player, SizeOfMap, [](FPort&) { return true; });
	const TArray<FPort*> Ports = Others.FilterByPredicate([](const FPort* Each) { return Each->GetActorLocation().Y > EdgeOfVillage; });
	// At least two ports have to exist. Since Port is then taken out of Others, one is sure to be
	// left for the pick in the "pair" line.
	if (Ports.IsEmpty() || Others.Num() < 2)
	{
		return {};
	}
	FPort* const Port = PickOne(Ports);
	Others.Remove(Port);
	const FVector Place = Port->GetActorLocation();
	if (!Bring(Player, FVector(Place.X - 400.0, Place.Y, 0.0)))
	{
		return {};
	}
	TArray<FString> Lines = { TEXT("wait 0.5") };
	if (!Port->GetStationDrone())
	{
		Lines.Append({ TEXT("choose Tin Dove"), TEXT("place ") + ToText(Place + FVector(0, 0, 200)),
			FString::Printf(TEXT("wait until at %.0f %.0f Tin Dove"), Place.X, Place.Y), TEXT("press B"), TEXT("wait 0.5") });
	}
	Lines.Append({ TEXT("look at ") + ToText(Place + FVector(0, 0, 100)), TEXT("open") });
	if (Port->GetFuelInventory()->IsEmpty())
	{
		Lines.Add(TEXT("refuel Peat"));
	}
	Lines.Append({ TEXT("pair ") + IKRBuildingTagInterface::Execute_GetBuildingTag(PickOne(Others)->GetInfo()), TEXT("close") });
	return Lines;
}
