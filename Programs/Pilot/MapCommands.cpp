/*
 * Builds the table of pilot commands that report the map, scan for resources, edit markers and
 * wait for discoveries. Handlers keep no state between calls: they read the pilot's world or
 * character and return an obstacle, which carries the reason when a command fails or a wait is not
 * yet met. The map report and the wait for a thing on the map share one filtered list and one way
 * of naming things, so a name that the report prints is one that the wait finds. A scan ends by
 * running the map report.
 */
#include "Character/KRCharacterPlayer.h"
#include "Commands.h"
#include "Equipment/KRObjectScanner.h"
#include "Equipment/KRResourceScanner.h"
#include "Map/KRMapArea.h"
#include "Map/KRMapManager.h"
#include "Player/KRPlayerController.h"
#include "PlayerReports.h"
#include "Progression/KRSchematic.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRUnlockTypes.h"
#include "Representation/KRActorRepresentationManager.h"
#include "Representation/KRMapMarkerRepresentation.h"
#include "Representation/KRRadarTowerRepresentation.h"
#include "Representation/KRResourceNodeRepresentation.h"
#include "Representation/KRWarningIndicatorRepresentation.h"
#include "Resources/KRResourceDescriptor.h"
#include "Resources/KRResourceNodeBase.h"

namespace
{
	const TCHAR* const NoMap = TEXT("The server has not sent the map.");

	AKRMapManager* FindMap(const FPilot& Pilot) { return AKRMapManager::Get(&Pilot.GetWorld()); }

	// Takes the first valid slot whose name matches, ignoring case as the == of FString does. If
	// several markers share a name, the commands reach only that first one. Null means that there
	// is either no map or no such marker.
	const FMapMarker* FindMarker(const FPilot& Pilot, const FString& Name)
	{
		const AKRMapManager* const Map = FindMap(Pilot);
		return Map ? Map->GetMapMarkerSlots().FindByPredicate([&Name](const FMapMarker& Each) { return Each.IsValid() && Each.Name == Name; }) : nullptr;
	}

	/** Returns the name of a thing on the map, and what it has found if it is a radar tower. */
	FString DescribeRepresentation(const UKRActorRepresentation& Representation)
	{
		const UKRResourceNodeRepresentation* const Find = Cast<UKRResourceNodeRepresentation>(&Representation);
		// A node's own name takes precedence. A node representation whose node is null falls back
		// to its representation text, like everything else.
		FString Text = Find && Find->GetResourceNode() ? GetThingName(Find->GetResourceNode()) : Representation.GetRepresentationText().ToString();
		if (const UKRRadarTowerRepresentation* const Tower = Cast<UKRRadarTowerRepresentation>(&Representation))
		{
			TArray<FScanObjectPair> Signals;
			TArray<TSubclassOf<UKRItemDescriptor>> Creatures, Plants;
			Tower->GetFoundWeakSignals(Signals);
			Tower->GetFoundFauna(Creatures);
			Tower->GetFoundFlora(Plants);
			TArray<FString> Finds;
			for (const FScanObjectPair& Signal : Signals)
			{
				Finds.Add(FString::Printf(TEXT("%d %s"), Signal.NumActorsFound, *UKRItemDescriptor::GetItemName(Signal.ItemDescriptor).ToString()));
			}
			// Weak signals carry a count, creatures and plants only a name: two of A and a kind B
			// give " (2 A, B)". IsOnMap searches this text too, so a tower also matches by its
			// finds.
			Creatures.Append(Plants);
			for (const TSubclassOf<UKRItemDescriptor> Kind : Creatures)
			{
				Finds.Add(UKRItemDescriptor::GetItemName(Kind).ToString());
			}
			Text += Finds.IsEmpty() ? FString() : TEXT(" (") + FString::Join(Finds, TEXT(", ")) + TEXT(")");
		}
		return Text;
	}

	/** Returns how much of the map the players have uncovered, in percent. */
	int32 GetSeenPart(const AKRMapManager& Map)
	{
		// The third byte of a pixel tells how clear it is.
		const TArray<uint8>& Fog = Map.GetFogOfWarRawData();
		// A pixel takes four bytes, so the loop reads bytes 2, 6, 10 and so on, and a value above
		// 0 counts as clear. Sixteen bytes with three clear pixels give 3 * 100 / 4 = 75.
		int32 NumClear = 0;
		for (int32 Index = 2; Index < Fog.Num(); Index += 4)
		{
			NumClear += Fog[Index] > 0;
		}
		// The integer division rounds down, so 100 comes out only when every pixel is clear. The
		// lower bound of 1 prevents a division by zero and makes an empty array yield 0.
		return NumClear * 100 / FMath::Max(Fog.Num() / 4, 1);
	}

	/** Returns what the map and the compass show, the nearest first. */
	TArray<UKRActorRepresentation*> GetShownThings(const FPilot& Pilot)
	{
		TArray<UKRActorRepresentation*> All;
		if (const AKRActorRepresentationManager* const Manager = AKRActorRepresentationManager::Get(&Pilot.GetWorld()))
		{
			Manager->GetAllActorRepresentations(All);
		}
		All.RemoveAll([](const UKRActorRepresentation* Each) { return Each->IsHidden() || !(Each->GetShouldShowOnMap() || Each->GetShouldShowInCompass()); });
		const FVector Standpoint = Pilot.GetCharacter().GetActorLocation();
		const auto GetDistance = [&Standpoint](const UKRActorRepresentation& Representation)
		{ return FVector::Dist2D(Representation.GetActorLocation(), Standpoint); };
		// TArray::Sort hands the predicate the objects behind the pointers. The distance is
		// horizontal, so a thing far above or below the player can still come first.
		All.Sort([&](const UKRActorRepresentation& A, const UKRActorRepresentation& B) { return GetDistance(A) < GetDistance(B); });
		return All;
	}

	FObstacle ReportMap(FPilot& Pilot, const FArguments&)
	{
		const AKRMapManager* const Map = FindMap(Pilot);
		// Without the second check, a missing representation manager would look like an empty map,
		// because GetShownThings then returns an empty list.
		if (!Map || !AKRActorRepresentationManager::Get(&Pilot.GetWorld()))
		{
			return NoMap;
		}
		const TSubclassOf<UKRMapArea> Area = Pilot.GetController().GetCurrentMapArea();
		TArray<FString> Lines = { FString::Printf(
			TEXT("Area: %s. Seen of the map: %d %%."), Area ? *UKRMapArea::GetAreaDisplayName(Area).ToString() : TEXT("none"), GetSeenPart(*Map)) };
		// Lines are compared as finished text, so two things merge only if name, rounded place,
		// highlight and warning all agree. The order by distance survives, since a repeated line
		// is dropped and the first one stays.
		for (const UKRActorRepresentation* const Each : GetShownThings(Pilot))
		{
			const FVector Place = Each->GetActorLocation();
			const UKRWarningIndicatorRepresentation* const Warning = Cast<UKRWarningIndicatorRepresentation>(Each);
			// A node that was scanned has one representation for the map and one for the compass.
			Lines.AddUnique(FString::Printf(TEXT("    %s at %d %d%s%s"), *DescribeRepresentation(*Each), FMath::RoundToInt32(Place.X),
				FMath::RoundToInt32(Place.Y), Each->IsHighlighted() ? TEXT(", highlighted") : TEXT(""),
				Warning && Warning->IsWarningIndicatorVisible() ? TEXT(", with a warning") : TEXT("")));
		}
		Pilot.Print(FString::Join(Lines, TEXT("\n")));
		return {};
	}

	FObstacle HasSeen(FPilot& Pilot, const FArguments& Arguments)
	{
		const AKRMapManager* const Map = FindMap(Pilot);
		// The share is rounded down, so N = 100 is met only once every pixel is clear.
		return Map ? Unless(GetSeenPart(*Map) >= Arguments.GetCount(), FString::Printf(TEXT("Seen of the map: %d %%."), GetSeenPart(*Map))) : NoMap;
	}

	FObstacle IsOnMap(FPilot& Pilot, const FArguments& Arguments)
	{
		// Part of the description is enough, and case does not matter.
		const auto IsMeant = [&Arguments](const UKRActorRepresentation* Each) { return DescribeRepresentation(*Each).Contains(Arguments.Text); };
		return Unless(GetShownThings(Pilot).ContainsByPredicate(IsMeant), TEXT("The map does not show it."));
	}

	FObstacle IsRinging(FPilot& Pilot, const FArguments&)
	{
		const AKRObjectScanner* const Bell = Cast<AKRObjectScanner>(Pilot.GetCharacter().GetEquipmentInSlot(EEquipmentSlot::ES_ARMS));
		// The cast gives null for an empty slot as well as for other equipment. The same pointer
		// then picks the text that tells a missing bell from a silent one.
		return Unless(Bell && Bell->IsClosestObjectInScanRange(), Bell ? TEXT("Nothing that it seeks is near.") : TEXT("The player holds no bell."));
	}

	/** Returns the name of a milestone that teaches the scanner a resource, or an empty one. */
	FString FindLesson(const FPilot& Pilot, const FString& ResourceName)
	{
		TArray<TSubclassOf<UKRSchematic>> Milestones;
		if (const AKRSchematicManager* const Schematics = AKRSchematicManager::Get(&Pilot.GetWorld()))
		{
			Schematics->GetAllSchematicsOfType(ESchematicType::EST_Milestone, Milestones);
		}
		const auto IsMeant = [&ResourceName](const FScannableResourcePair& Pair)
		{ return UKRItemDescriptor::GetItemName(Pair.ResourceDescriptor).ToString() == ResourceName; };
		for (const TSubclassOf<UKRSchematic> Milestone : Milestones)
		{
			for (UKRUnlock* const Unlock : UKRSchematic::GetUnlocks(Milestone))
			{
				const UKRUnlockScannableResource* const Lesson = Cast<UKRUnlockScannableResource>(Unlock);
				// Other kinds of unlock fail the cast and are passed over. The first milestone in
				// the manager's order that teaches the resource wins.
				if (Lesson && Lesson->GetResourcesToAddToScanner().ContainsByPredicate(IsMeant))
				{
					return UKRSchematic::GetSchematicDisplayName(Milestone).ToString();
				}
			}
		}
		return FString();
	}

	FObstacle Scan(FPilot& Pilot, const FArguments& Arguments)
	{
		constexpr double SecondsUntilShown = 3.0;
		AKRResourceScanner* const Scanner = Pilot.GetCharacter().GetResourceScanner();
		TArray<FString> Names;
		// Without a scanner the loop runs over an empty list, and the command ends in the failure
		// text with "nothing yet".
		for (const TSubclassOf<UKRResourceDescriptor> Resource : Scanner ? Scanner->GetScannableResources() : TArray<TSubclassOf<UKRResourceDescriptor>>())
		{
			Names.Add(UKRItemDescriptor::GetItemName(Resource).ToString());
			if (Names.Last() == Arguments.Text)
			{
				// The resource has to be chosen before the key press that follows. An empty
				// obstacle here means only that the steps are set up, not that the scan has found
				// anything.
				Scanner->SetResourceDescriptorToScanFor(Resource);
				ThenPress(Pilot, EKeys::N);
				Pilot.ThenPause(SecondsUntilShown);
				// Arguments is captured by value because the caller's object may be gone when this
				// step runs. Pilot is captured by reference and must outlive the step.
				Pilot.Then([&Pilot, Arguments] { return ReportMap(Pilot, Arguments); });
				return {};
			}
		}
		const FString Lesson = FindLesson(Pilot, Arguments.Text);
		// Names is complete here, because the loop ended without a match. If no milestone teaches
		// the resource, the clause about it is left out.
		return FString::Printf(TEXT("The scanner does not know it%s. It finds: %s."),
			Lesson.IsEmpty() ? TEXT("") : *FString::Printf(TEXT(" before the milestone '%s'"), *Lesson),
			Names.IsEmpty() ? TEXT("nothing yet") : *FString::Join(Names, TEXT(", ")));
	}

	FObstacle Mark(FPilot& Pilot, const FArguments& Arguments)
	{
		FMapMarker Marker, Added;
		Marker.MapMarkerType = ERepresentationType::RT_MapMarker;
		Marker.Name = Arguments.Text;
		Marker.Location = Arguments.GetPlace();
		Marker.Color = FLinearColor::White;
		Marker.CompassViewDistance = ECompassViewDistance::CVD_Always;
		AKRMapManager* const Map = FindMap(Pilot);
		// Names are not compared with those of existing markers, so a name can occur twice. Added
		// only gives the call a place for its output and is not read.
		return Map ? Unless(Map->AddNewMapMarker(Marker, Added), TEXT("The map does not take this marker.")) : NoMap;
	}

	FObstacle Unmark(FPilot& Pilot, const FArguments& Arguments)
	{
		const FMapMarker* const Marker = FindMarker(Pilot, Arguments.Text);
		if (Marker)
		{
			// A marker that was found proves that the map exists, so this lookup needs no check.
			// The call gets a copy, so that a change to the slot cannot alter its argument.
			// Afterwards the pointer is only tested for null, not read through.
			FindMap(Pilot)->RemoveMapMarker(FMapMarker(*Marker));
		}
		return Unless(Marker, TEXT("There is no such marker."));
	}

	FObstacle Highlight(FPilot& Pilot, const FArguments& Arguments)
	{
		const FMapMarker* const Marker = FindMarker(Pilot, Arguments.Text);
		if (Marker)
		{
			FindMap(Pilot)->SetMarkerHighlighted(*Marker, true);
		}
		return Unless(Marker, TEXT("There is no such marker."));
	}
}

TArray<FCommand> MakeMapCommands()
{
	constexpr double PatienceOfScouts = 300.0;
	// Words in capitals stand for what the user fills in, and the handlers read them from
	// FArguments. An entry without a fourth value takes the default of FCommand.
	return {
		{ TEXT("map"), TEXT("reports what the map and the compass show, the nearest first"), &ReportMap },
		{ TEXT("scan for RESOURCE"), TEXT("scans for the nearest nodes of a resource, and reports the map with them"), &Scan, NoPatience },
		{ TEXT("mark X Y NAME"), TEXT("puts a marker on the map, which all players see"), &Mark },
		{ TEXT("unmark NAME"), TEXT("removes a marker"), &Unmark },
		{ TEXT("highlight NAME"), TEXT("shows all players the way to a marker"), &Highlight },
		{ TEXT("wait until seen N"), TEXT("waits until the players have uncovered so much of the map, in percent"), &HasSeen, PatienceOfScouts },
		{ TEXT("wait until ringing"), TEXT("waits until the seeker bell in his hands has found something near"), &IsRinging },
		{ TEXT("wait until map shows NAME"), TEXT("waits until the map or the compass shows a thing of this name, or a watch spire tells of one"), &IsOnMap,
			PatienceOfScouts },
	};
}
