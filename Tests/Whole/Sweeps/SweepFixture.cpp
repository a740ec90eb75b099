/*
 * Gives the sweeps a working actor of any building or vehicle class, and turns saved values and
 * logs into text that a test can compare. The constructor loads the content and fills the class
 * lists and the map of recipes, which building and spawning read later. Build looks for a
 * resource, then hands SpawnBuildable a callback that sets the recipe and calls Configure, so that
 * a building has its links before it begins play. The grid of buildings and the station of a drone
 * go through Build as well. Vehicles are spawned deferred for the same reason.
 */
#include "SweepFixture.h"

#include "AlteredProject.h"
#include "Belts.h"
#include "Buildables/KRBuildableConveyorLift.h"
#include "Buildables/KRBuildableDroneStation.h"
#include "Buildables/KRBuildableGeneratorGeoThermal.h"
#include "Buildables/KRBuildablePassthrough.h"
#include "Buildables/KRBuildablePipeline.h"
#include "Buildables/KRBuildableResourceExtractorBase.h"
#include "Buildables/KRBuildableRailroadBridge.h"
#include "Buildables/KRBuildableRoad.h"
#include "Buildables/KRBuildableTrainPlatform.h"
#include "Containers/StringConv.h"
#include "Drones/KRDroneVehicle.h"
#include "EngineUtils.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "Hologram/KRBlueprintHologram.h"
#include "PowerGrid.h"
#include "Progression/KRRecipe.h"
#include "Railroad/KRRailroadVehicle.h"
#include "Resources/KRBuildDescriptor.h"
#include "Resources/KRResourceNodeGeyser.h"
#include "Tracks.h"
#include "UObject/ContentFiles.h"

namespace
{
	/** Does what the hologram of the building's base class does before the building begins play. */
	void Configure(AKRBuildable& Building, const FVector& Location, AActor* Resource)
	{
		// Spline points are relative to the building and take the span alone, while tracks and
		// poles stand in the world and add it to the location. The first cast that fits wins, and
		// a class that fits none is left as it is.
		const FVector Span(600.0, 0.0, 0.0);
		if (auto* const Spline = Cast<IKRSplineBuildableInterface>(&Building))
		{
			*Spline->GetMutableSplinePointData() = MakeStraightSpline(Span);
		}
		else if (auto* const Road = Cast<AKRBuildableRoad>(&Building))
		{
			Road->mSplineData = MakeStraightSpline(Span);
		}
		else if (auto* const Bridge = Cast<AKRBuildableRailroadBridge>(&Building))
		{
			Bridge->mSplineData = MakeStraightSpline(Span);
		}
		else if (auto* const Lever = Cast<AKRBuildableRailroadSwitchControl>(&Building))
		{
			Lever->SetControlledConnection(LayTrack(Building.GetWorld(), Location, Location + Span)->GetConnection(1));
		}
		else if (auto* const Lift = Cast<AKRBuildableConveyorLift>(&Building))
		{
			Lift->SetTopTransform(FTransform(FVector(0.0, 0.0, 400.0)));
		}
		else if (auto* const Platform = Cast<AKRBuildableTrainPlatform>(&Building))
		{
			// The track reaches 600 units to either side, so the platform stands at the middle of
			// 1200 units.
			Platform->AssignRailroadTrack(LayTrack(Building.GetWorld(), Location - Span, Location + Span));
		}
		else if (auto* const Hole = Cast<AKRBuildablePassthrough>(&Building))
		{
			Hole->SetSnappedBuildingThickness(100.f);
		}
		else if (auto* const NewWire = Cast<AKRBuildableWire>(&Building))
		{
			UWorld* const World = Building.GetWorld();
			// A wire needs a socket at each end, so two poles are put up 1200 units apart with the
			// location between them.
			EXPECT_TRUE(NewWire->Connect(GetSocket(SpawnPole(World, Location - Span)), GetSocket(SpawnPole(World, Location + Span))));
		}
		else if (auto* const Extractor = Cast<AKRBuildableResourceExtractorBase>(&Building))
		{
			// Null if Build has found no resource. Build reports that as a failure but goes on.
			Extractor->SetExtractableResource(Resource);
		}
		else if (auto* const Generator = Cast<AKRBuildableGeneratorGeoThermal>(&Building))
		{
			Generator->SetExtractableResource(Resource);
		}
	}
}

void ExpectFiniteSavedValues(const UObject* Object)
{
	for (const auto& [Path, Value] : Object ? GetSavedValues(Object) : FSavedValues())
	{
		// The texts "nan", "inf", "-nan" and "-inf" have at most four characters. A longer value
		// with such an ending is taken for a name or another text and passes.
		const bool bIsFinite = Value.Len() > 4 || !(Value.EndsWith(TEXT("nan")) || Value.EndsWith(TEXT("inf")));
		EXPECT_TRUE(bIsFinite) << TCHAR_TO_UTF8(*FString::Printf(TEXT("%s.%s is %s"), *Object->GetName(), *Path, *Value));
	}
}

FSavedValues GetValuesWithinGroup(const AKRBuildable* Building, const TArray<AKRBuildable*>& Group)
{
	FSavedValues Values;
	for (const auto& [Path, SavedValue] : GetSavedValues(Building))
	{
		FString Value = SavedValue;
		// A text without "PersistentLevel" holds no path into the level, so the search can stop
		// early.
		for (int32 Index = 0; Index < Group.Num() && Value.Contains(TEXT("PersistentLevel")); ++Index)
		{
			// The character behind the path is part of the search, or else the path of Foo_1 would
			// also match the beginning of Foo_12. The quote ends a link to the building itself,
			// and the dot leads on to one of its parts: with Foo_1 first in the group,
			// "Foo_1.Input" ends up as "Building 0.Input".
			for (const TCHAR* const End : { TEXT("'"), TEXT(".") })
			{
				Value.ReplaceInline(*(Group[Index]->GetPathName() + End), *FString::Printf(TEXT("Building %d%s"), Index, End));
			}
		}
		// What still names the level links to the outside. In a copy such a link may read "None",
		// so that value is dropped too, and the path is then missing on both sides.
		if (!Value.Contains(TEXT("PersistentLevel")) && Value != TEXT("None") && !Path.EndsWith(TEXT("mPipeNetworkID")))
		{
			Values.Add(Path, Value);
		}
	}
	return Values;
}

FString DescribeWarnings(const FLogLines& Log)
{
	FString Lines;
	for (const FLogLines::FLine& Line : Log.Get())
	{
		// A lower number is more severe, so this takes errors and fatal lines along with the
		// warnings.
		if (Line.Verbosity <= ELogVerbosity::Warning)
		{
			Lines += Line.Text + TEXT("\n");
		}
	}
	return Lines;
}

bool StandsOnResource(UClass* Class) { return Class->IsChildOf<AKRBuildableResourceExtractorBase>() || Class->IsChildOf<AKRBuildableGeneratorGeoThermal>(); }

AActor* FindResourceFor(UWorld* World, UClass* Class)
{
	// Asks the default object, because no building stands yet. It is null for a geothermal
	// generator, which is then matched with a geyser below.
	const auto* const Extractor = Cast<AKRBuildableResourceExtractorBase>(Class->GetDefaultObject());
	// The class is part of the loop condition, so one that needs no resource gets null without a
	// look at any actor.
	for (TActorIterator<AActor> It(World); It && StandsOnResource(Class); ++It)
	{
		const IKRExtractableResourceInterface* const Resource = Cast<IKRExtractableResourceInterface>(*It);
		// The check for IsOccupied belongs to the geyser branch alone. For an extractor,
		// CanOccupyResource decides.
		if (Resource && (Extractor ? Extractor->CanOccupyResource(*It) : It->IsA<AKRResourceNodeGeyser>() && !Resource->IsOccupied()))
		{
			return *It;
		}
	}
	return nullptr;
}

FSweepFixture::FSweepFixture()
{
	const int32 NumMistakes = FContentFiles::Get().LoadAll(TEXT("/Game/"));
	EXPECT_TRUE(NumMistakes == 0 || FAlteredProject::IsPlayed());
	BuildingClasses = GetContentClasses(AKRBuildable::StaticClass());
	// The class that stands for all blueprints in the build gun is never built.
	BuildingClasses.RemoveAll(
		[](UClass* Class)
		{
			const UClass* const Hologram = Class->GetDefaultObject<AKRBuildable>()->mHologramClass;
			return Hologram && Hologram->IsChildOf<AKRBlueprintHologram>();
		});
	VehicleClasses = GetContentClasses(AKRVehicle::StaticClass());
	// With an empty list a sweep would loop over nothing and pass.
	EXPECT_FALSE(BuildingClasses.IsEmpty() || VehicleClasses.IsEmpty());
	for (UClass* const Recipe : GetContentClasses(UKRRecipe::StaticClass()))
	{
		if (UClass* const Descriptor = UKRRecipe::GetDescriptorForRecipe(Recipe); Descriptor && Descriptor->IsChildOf<UKRBuildDescriptor>())
		{
			// Vehicles are found here too, as SpawnVehicle reads the same map. If two recipes
			// build one class, the later one replaces the earlier.
			RecipeOfClass.Add(UKRBuildDescriptor::GetBuildClass(Descriptor), Recipe);
		}
	}
}

AKRBuildable* FSweepFixture::Build(UWorld* World, UClass* Class, const FVector& Location, AActor* Builder) const
{
	AActor* const Resource = FindResourceFor(World, Class);
	EXPECT_TRUE(Resource || !StandsOnResource(Class)) << "The map has no free resource for " << testing::PrintToString(Class->GetName());
	const FVector Place = Resource ? Resource->GetActorLocation() : Location;
	return SpawnBuildable(World, Class, FTransform(Place),
		[&](AKRBuildable& Building)
		{
			// FindRef gives null for a class that no recipe builds.
			Building.SetBuiltWithRecipe(RecipeOfClass.FindRef(Class));
			Configure(Building, Place, Resource);
			Building.PlayBuildEffects(Builder);
		});
}

void FSweepFixture::BuildOneOfEach(UWorld* World, const FVector& Location, AActor* Builder) const
{
	for (int32 Index = 0; Index < BuildingClasses.Num(); ++Index)
	{
		// A skipped class still uses up its index, so the grid has gaps and the others keep their
		// places.
		if (!GetDefault<AKRBuildable>(BuildingClasses[Index])->ShouldConvertToLightweight())
		{
			// Ten in a row, 1500 units apart: index 23 is in column 3 of row 2 and stands at
			// (4500, 3000) from the location.
			Build(World, BuildingClasses[Index], Location + FVector(Index % 10 * 1500.0, Index / 10 * 1500.0, 0.0), Builder);
		}
	}
}

AActor* FSweepFixture::SpawnVehicle(UWorld* World, UClass* Class, const FVector& Location) const
{
	FTransform Transform(Location + FVector(0.0, 0.0, 20.0));
	// Deferred, so that the recipe and the place on the track are set before the vehicle begins
	// play. Each way out of this method has to call FinishSpawning exactly once.
	AKRVehicle* const Vehicle = World->SpawnActorDeferred<AKRVehicle>(Class, Transform);
	Vehicle->SetBuiltWithRecipe(RecipeOfClass.FindRef(Class));
	if (AKRRailroadVehicle* const OnTrack = Cast<AKRRailroadVehicle>(Vehicle))
	{
		// The track is 2000 units long with the location at its middle, hence the offset of 1000.
		OnTrack->SetTrackPosition(
			FRailroadTrackPosition(LayTrack(World, Location - FVector(1000.0, 0.0, 0.0), Location + FVector(1000.0, 0.0, 0.0)), 1000.f, 1.f));
		Transform.SetLocation(Location);
	}
	else if (AKRDroneVehicle* const Drone = Cast<AKRDroneVehicle>(Vehicle))
	{
		auto* const Station = CastChecked<AKRBuildableDroneStation>(Build(World, LoadContentClass(TEXT("Drones/Build_Dovecote")), Location));
		Transform.SetLocation(Station->GetDroneDockingLocation());
		// The docking place is known only once the station stands. The station gets the drone
		// after its spawn is finished, and the return keeps the shared end below from finishing it
		// twice.
		Vehicle->FinishSpawning(Transform);
		Station->SetStationDrone(Drone);
		return Vehicle;
	}
	Vehicle->FinishSpawning(Transform);
	return Vehicle;
}

FTestWorld& FSweepFixture::JoinAt(FTestWorld& Server, const FVector& Location, const FString& LoginOptions)
{
	FTestWorld& Client = OpenClient(Server, LoginOptions);
	// The pawn reaches the client some time after the login, so frames have to pass, for at most
	// ten seconds.
	const bool bHasPawn = AdvanceUntil([&Client] { return Client.GetPlayer() && Client.GetPlayer()->GetPawn() && GetServerController(Client); }, 10.0);
	checkf(bHasPawn, TEXT("A client cannot join: %s"), *Client.GetError());
	// Both copies of the pawn are moved, so that server and client agree at once and neither has
	// to correct the other.
	GetServerController(Client)->GetPawn()->SetActorLocation(Location);
	Client.GetPlayer()->GetPawn()->SetActorLocation(Location);
	return Client;
}
