/*
 * Writes the state of a world as lines of text, so that two worlds can be compared line by line
 * instead of object by object. CollectFacts goes through building actors, lightweight instances
 * and purchased schematics, and adds the transport facts if it is given no area. CollectMapFacts
 * makes a separate set from the map entries. The result is a multiset, so two equal things give
 * the same line twice, and Without then compares how often a line occurs.
 */
#include "WorldFacts.h"

#include "Buildables/KRBuildableManufacturer.h"
#include "Buildables/KRBuildablePortalBase.h"
#include "Buildables/KRBuildableWidgetSign.h"
#include "Containers/StringConv.h"
#include "Drones/KRDroneStationInfo.h"
#include "EngineUtils.h"
#include "Factory/KRFactoryCustomization.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRSchematicManager.h"
#include "Railroad/KRRailroadTimeTable.h"
#include "Railroad/KRTrain.h"
#include "Railroad/KRTrainStationIdentifier.h"
#include "Representation/KRActorRepresentationManager.h"
#include "Signs/KRSignData.h"
#include "WheeledVehicles/KRDockingStationInfo.h"

#include <algorithm>
#include <iterator>

namespace
{
	// Rounds to whole units, so places that differ by a fraction mostly read the same: 99.6 and
	// 100.4 both give 100. Actors and lightweight instances both go through here, so a plain
	// building has the same line in either form.
	std::string DescribeBuilding(const UClass* Class, const FVector& Place, const FFactoryCustomizationData& Paint)
	{
		return TCHAR_TO_UTF8(*FString::Printf(TEXT("%s at %d %d %d in %s with %s"), *Class->GetName(), FMath::RoundToInt32(Place.X),
			FMath::RoundToInt32(Place.Y), FMath::RoundToInt32(Place.Z), *GetNameSafe(Paint.SwatchDesc), *GetNameSafe(Paint.PatternDesc)));
	}

	std::string ToFact(const FString& Text) { return TCHAR_TO_UTF8(*Text); }

	/** Adds what players have set up at the ends of their ways: names, partners, time tables and notices. */
	void AddTransportFacts(FFacts& Facts, UWorld* World)
	{
		for (TActorIterator<AKRBuildablePortalBase> It(World); It; ++It)
		{
			const FString Partner = It->GetLinkedPortal() ? It->GetLinkedPortal()->GetPortalName().ToString() : FString();
			Facts.insert(ToFact(FString::Printf(TEXT("portal %s to %s"), *It->GetPortalName().ToString(), *Partner)));
		}
		// The null check is for a port without a partner, whose line then ends in an empty tag.
		const auto GetTag = [](const UObject* Thing) { return Thing ? IKRBuildingTagInterface::Execute_GetBuildingTag(Thing) : FString(); };
		for (TActorIterator<AKRDroneStationInfo> It(World); It; ++It)
		{
			Facts.insert(ToFact(FString::Printf(TEXT("port %s to %s"), *GetTag(*It), *GetTag(It->GetPairedStation()))));
		}
		for (TActorIterator<AKRDockingStationInfo> It(World); It; ++It)
		{
			Facts.insert(ToFact(TEXT("truck station ") + GetTag(*It)));
		}
		for (TActorIterator<AKRTrain> It(World); It; ++It)
		{
			TArray<FTimeTableStop> Stops;
			// A train without a time table keeps an empty list and gives only "train" or "train
			// alone".
			if (It->GetTimeTable())
			{
				It->GetTimeTable()->GetStops(Stops);
			}
			FString Text = It->IsSelfDrivingEnabled() ? TEXT("train alone") : TEXT("train");
			// All stops go into one line in their order, such as "train alone to North for 15 s to
			// nowhere for 20 s", so a changed order is a different fact.
			for (const FTimeTableStop& Stop : Stops)
			{
				Text += FString::Printf(
					TEXT(" to %s for %g s"), Stop.Station ? *Stop.Station->GetStationName().ToString() : TEXT("nowhere"), Stop.DockingRuleSet.DockForDuration);
			}
			Facts.insert(ToFact(Text));
		}
		for (TActorIterator<AKRBuildableWidgetSign> It(World); It; ++It)
		{
			FPrefabSignData Content;
			It->GetSignPrefabData(Content);
			for (const TPair<FString, FString>& Text : Content.TextElementData)
			{
				Facts.insert(ToFact(TEXT("sign ") + Text.Key + TEXT(": ") + Text.Value));
			}
		}
	}
}

FFacts Without(const FFacts& Facts, const FFacts& Others)
{
	FFacts Rest;
	// Both inputs must be sorted, as multisets are. A line that occurs three times in Facts and
	// once in Others stays twice.
	std::ranges::set_difference(Facts, Others, std::inserter(Rest, Rest.end()));
	return Rest;
}

FFacts CollectFacts(UWorld* World, const FBox* Area)
{
	const auto IsInside = [Area](const FVector& Place) { return !Area || Area->IsInside(Place); };
	FFacts Facts;
	for (TActorIterator<AKRBuildable> It(World); It; ++It)
	{
		// Lightweight buildings are listed from their instances below, so their temporary actors
		// must not add a second line.
		if (!It->GetIsLightweightTemporary() && IsInside(It->GetActorLocation()))
		{
			const AKRBuildableManufacturer* const Machine = Cast<AKRBuildableManufacturer>(*It);
			// Empty for a visible building that is no manufacturer. A manufacturer without a
			// recipe reads "makes None".
			const FString State = FString(It->IsHidden() ? TEXT(", hidden") : TEXT(""))
				+ (Machine ? TEXT(", makes ") + GetNameSafe(Machine->GetCurrentRecipe()) : FString());
			Facts.insert(DescribeBuilding(It->GetClass(), It->GetActorLocation(), It->GetCustomizationData_Native()) + TCHAR_TO_UTF8(*State));
		}
	}
	for (const auto& OfClass : AKRLightweightBuildableSubsystem::Get(World)->GetAllRuntimeInstanceData())
	{
		for (const FRuntimeBuildableInstanceData& Lightweight : OfClass.Value)
		{
			if (Lightweight.HasRecipe() && IsInside(Lightweight.Transform.GetLocation()))
			{
				Facts.insert(DescribeBuilding(OfClass.Key, Lightweight.Transform.GetLocation(), Lightweight.CustomizationData));
			}
		}
	}
	TArray<TSubclassOf<UKRSchematic>> Purchased;
	AKRSchematicManager::Get(World)->GetAllPurchasedSchematics(Purchased);
	for (const TSubclassOf<UKRSchematic>& Schematic : Purchased)
	{
		Facts.insert(TCHAR_TO_UTF8(*Schematic->GetName()));
	}
	// Transport facts are not filtered by place, so they would bring in things from outside the
	// area.
	if (!Area)
	{
		AddTransportFacts(Facts, World);
	}
	return Facts;
}

FFacts CollectMapFacts(UWorld* World)
{
	FFacts Facts;
	for (const UKRActorRepresentation* const Entry : AKRActorRepresentationManager::Get(World)->GetAllRepresentations())
	{
		if (Entry->GetRepresentationID().IsValid())
		{
			// A hidden entry also gives a line. The line has the name of the entry's object, so
			// two worlds agree only where these names are equal.
			Facts.insert(ToFact(FString::Printf(TEXT("%s on the map as \"%s\", type %d, %s"), *Entry->GetName(), *Entry->GetRepresentationText().ToString(),
				int32(Entry->GetRepresentationType()), Entry->GetShouldShowOnMap() ? TEXT("shown") : TEXT("hidden"))));
		}
	}
	return Facts;
}
