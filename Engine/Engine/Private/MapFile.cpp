#include "MapFile.h"

#include "Components/ActorComponent.h"
#include "Engine/Engine.h"
#include "Engine/Level.h"
#include "Engine/LevelStreamingAlwaysLoaded.h"
#include "Engine/LevelStreamingDynamic.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"
#include "EngineDefines.h"
#include "GameFramework/WorldSettings.h"
#include "Misc/FileHelper.h"
#include "Misc/PackageName.h"
#include "UObject/ContentFile.h"
#include "UObject/ContentFiles.h"
#include "UObject/Package.h"
#include "UObject/SoftObjectPtr.h"
#include "UObject/UnrealType.h"
#include "WorldPartition/DataLayer/DataLayerAsset.h"
#include "WorldPartition/DataLayer/WorldDataLayers.h"
#include "WorldPartition/WorldPartition.h"
#include "WorldPartition/WorldPartitionRuntimeLevelStreamingCell.h"
#include "WorldPartition/WorldPartitionRuntimeSpatialHash.h"

namespace
{
	FString FindMap(const FString& PackageName, FString& OutError)
	{
		FString Filename;
		if (!FPackageName::DoesPackageExist(PackageName, &Filename))
		{
			OutError = FString::Printf(TEXT("There is no map %s"), *PackageName);
			return FString();
		}
		return Filename;
	}

	bool BeginsAsMap(const FContentFile* File, const FString& PackageName, const FString& Filename, FString& OutError)
	{
		if (!File || File->Sections.Num() == 0 || File->Sections[0].Kind != TEXT("World"))
		{
			OutError = FString::Printf(TEXT("%s is no map: %s does not begin with [World ...]"), *PackageName, *Filename);
			return false;
		}
		return true;
	}
}

bool FMapFile::IsMap(const FString& MapPackageName, FString& OutError)
{
	const FString PackageName = UWorld::RemovePIEPrefix(MapPackageName);
	const FString Filename = FindMap(PackageName, OutError);
	if (Filename.IsEmpty())
	{
		return false;
	}
	FString Text;
	FContentFile File;
	TArray<FContentFile::FMistake> Mistakes; // logged when the map is loaded
	const bool bRead = FFileHelper::LoadFileToString(Text, *Filename);
	File.Parse(Text, Mistakes);
	return BeginsAsMap(bRead ? &File : nullptr, PackageName, Filename, OutError);
}

TSharedPtr<FMapFile> FMapFile::Load(const FString& MapPackageName, FString& OutError)
{
	const FString PackageName = UWorld::RemovePIEPrefix(MapPackageName);
	const FString Filename = FindMap(PackageName, OutError);
	if (Filename.IsEmpty())
	{
		return nullptr;
	}
	const TSharedPtr<FContentFile> File = FContentFiles::Get().ParseFile(PackageName, Filename);
	if (!BeginsAsMap(File.Get(), PackageName, Filename, OutError))
	{
		return nullptr;
	}
	const TSharedPtr<FMapFile> Map = MakeShared<FMapFile>();
	Map->File = File;
	return Map;
}

UWorld* FMapFile::MakeEmptyWorld(const FString& PackageName, UWorld* OwningWorld) const
{
	UPackage* Package = CreatePackage(*PackageName);
	Package->SetPackageFlags(PKG_ContainsMap);
	// The worlds of all levels of a map have the same name. Only their packages have different ones.
	UWorld* World = NewObject<UWorld>(Package, FPackageName::GetShortFName(File->PackageName), EObjectFlags(RF_Public | RF_WasLoaded));
	ULevel* Level = NewObject<ULevel>(World, TEXT("PersistentLevel"), RF_WasLoaded);
	World->PersistentLevel = Level;
	World->WorldType = EWorldType::Inactive;
	Level->OwningWorld = OwningWorld ? OwningWorld : World;

	const FContentSection& Section = File->Sections[0];
	UClass* SettingsClass = StaticLoadClass(AWorldSettings::StaticClass(), nullptr, *Section.Name, nullptr, LOAD_Quiet);
	if (!SettingsClass)
	{
		FContentFiles::Get().Report(*File, Section.Line, FString::Printf(TEXT("expected a class of world settings, found '%s'"), *Section.Name));
		SettingsClass = GEngine && GEngine->WorldSettingsClass ? *GEngine->WorldSettingsClass : AWorldSettings::StaticClass();
	}
	Level->SetWorldSettings(static_cast<AWorldSettings*>(Level->PlaceActor(SettingsClass, TEXT("WorldSettings"), FTransform::Identity, [](AActor*) {})));
	return World;
}

void FMapFile::ApplyWorldValues(const ULevel& Level) const
{
	AWorldSettings* const Settings = Level.GetWorldSettings();
	FContentFiles::Get().ApplyLines(*File, File->Sections[0], Settings);

	// If several worlds have loaded the same map, their packages have different names. A soft reference to an actor of the map must lead to the actor of this
	// world.
	const FString MapPrefix = File->PackageName + TEXT(".");
	for (TFieldIterator<FSoftObjectProperty> It(Settings->GetClass()); It; ++It)
	{
		FSoftObjectPtr& Reference = *It->ContainerPtrToValuePtr<FSoftObjectPtr>(Settings);
		if (const FString Path = Reference.ToSoftObjectPath().ToString(); Path.StartsWith(MapPrefix))
		{
			Reference = FSoftObjectPtr(FSoftObjectPath(Level.GetOutermost()->GetName() + Path.RightChop(File->PackageName.Len())));
		}
	}
}

UWorld* FMapFile::MakeWorld(const FString& PackageName, EWorldType::Type WorldType) const
{
	UWorld* World = MakeEmptyWorld(PackageName, nullptr);
	World->WorldType = WorldType;
	World->StreamingLevelsPrefix = PackageName == File->PackageName
		? FString()
		: FPackageName::GetShortName(PackageName).LeftChop(FPackageName::GetShortName(File->PackageName).Len());
	World->AddPersistentLevel();
	for (int32 Index = 1; Index < File->Sections.Num(); ++Index)
	{
		const FContentSection& Section = File->Sections[Index];
		if (Section.Kind == TEXT("Actor") && Section.FindWord(TEXT("Grid")).IsEmpty())
		{
			PlaceActor(*World->PersistentLevel, Index);
		}
		else if (Section.Kind == TEXT("Level"))
		{
			AddStreamingLevel(*World, Section);
		}
	}
	ApplyWorldValues(*World->PersistentLevel);
	AddPartition(*World);
	return World;
}

ULevel* FMapFile::MakeLevel(UWorld& OwningWorld, const FString& PackageName) const
{
	const UWorld* Holder = MakeEmptyWorld(PackageName, &OwningWorld);
	for (int32 Index = 1; Index < File->Sections.Num(); ++Index)
	{
		if (File->Sections[Index].Kind == TEXT("Actor"))
		{
			PlaceActor(*Holder->PersistentLevel, Index);
		}
	}
	ApplyWorldValues(*Holder->PersistentLevel);
	return Holder->PersistentLevel;
}

ULevel* FMapFile::MakeCellLevel(UWorld& OwningWorld, const FString& PackageName, const TArray<int32>& ActorSections) const
{
	const UWorld* Holder = MakeEmptyWorld(PackageName, &OwningWorld);
	for (const int32 Index : ActorSections)
	{
		PlaceActor(*Holder->PersistentLevel, Index);
	}
	return Holder->PersistentLevel;
}

// ---------------------------------------------------------------------------------------------------------------------

bool FMapFile::ReadNumbers(const FContentSection& Section, const TCHAR* Word, double (&OutNumbers)[3]) const
{
	const FString Text = Section.FindWord(Word);
	if (Text.IsEmpty())
	{
		return false;
	}
	TArray<FString> Parts;
	Text.ParseIntoArray(Parts, TEXT(","), false);
	if (Parts.Num() != 3 || Parts.ContainsByPredicate([](const FString& Part) { return !Part.IsNumeric(); }))
	{
		FContentFiles::Get().Report(*File, Section.Line, FString::Printf(TEXT("%s: expected three numbers with commas between them, found '%s'"), Word, *Text));
		return false;
	}
	for (int32 Index = 0; Index < 3; ++Index)
	{
		OutNumbers[Index] = FCString::Atod(*Parts[Index]);
	}
	return true;
}

FTransform FMapFile::ReadPlace(const FContentSection& Section) const
{
	FTransform Place;
	double Numbers[3];
	if (ReadNumbers(Section, TEXT("Location"), Numbers))
	{
		Place.SetLocation(FVector(Numbers[0], Numbers[1], Numbers[2]));
	}
	if (ReadNumbers(Section, TEXT("Rotation"), Numbers))
	{
		Place.SetRotation(FRotator(Numbers[0], Numbers[1], Numbers[2]).Quaternion());
	}
	if (ReadNumbers(Section, TEXT("Scale"), Numbers))
	{
		Place.SetScale3D(FVector(Numbers[0], Numbers[1], Numbers[2]));
	}
	return Place;
}

void FMapFile::PlaceActor(ULevel& Level, int32 SectionIndex) const
{
	FContentFiles& Files = FContentFiles::Get();
	const FContentSection& Section = File->Sections[SectionIndex];
	const FString ClassPath = Section.FindWord(TEXT("Class"));
	UClass* Class = StaticLoadClass(AActor::StaticClass(), nullptr, *ClassPath, nullptr, LOAD_Quiet);
	const AActor* Actor = Level.PlaceActor(Class, FName(*Section.Name), ReadPlace(Section),
		[&](AActor* NewActor)
		{
			Files.ApplyLines(*File, Section, NewActor);
			for (int32 Index = SectionIndex + 1; Index < File->Sections.Num() && File->Sections[Index].Kind == TEXT("Component"); ++Index)
			{
				const FContentSection& Part = File->Sections[Index];
				if (UActorComponent* Component = FindObjectFast<UActorComponent>(NewActor, FName(*Part.Name)))
				{
					Files.ApplyLines(*File, Part, Component);
				}
				else
				{
					Files.Report(*File, Part.Line, FString::Printf(TEXT("%s has no component '%s'"), *Section.Name, *Part.Name));
				}
			}
		});
	if (!Actor)
	{
		Files.Report(*File, Section.Line,
			Class ? FString::Printf(TEXT("%s: expected a new name and a class that actors can be made of, found '%s'"), *Section.Name, *ClassPath)
				  : FString::Printf(TEXT("%s: expected Class= and an actor class that exists, found '%s'"), *Section.Name, *ClassPath));
	}
}

void FMapFile::AddStreamingLevel(UWorld& World, const FContentSection& Section) const
{
	const FString Load = Section.FindWord(TEXT("Load"));
	const FString LayerPath = Section.FindWord(TEXT("DataLayer"));
	const bool bAlways = LayerPath.IsEmpty() && (Load.IsEmpty() || Load == TEXT("Always"));
	if (!LayerPath.IsEmpty() && !Load.IsEmpty())
	{
		FContentFiles::Get().Report(*File, Section.Line, TEXT("expected no Load= beside DataLayer=, because the layer loads the map"));
		return;
	}
	const bool bIsLoadKnown = Load.IsEmpty() || bAlways || Load == TEXT("Now") || Load == TEXT("Later");
	if (!FPackageName::DoesPackageExist(Section.Name) || !bIsLoadKnown)
	{
		FContentFiles::Get().Report(
			*File, Section.Line, FString::Printf(TEXT("expected a map that exists, and Load=Always, Now or Later, found '%s' and '%s'"), *Section.Name, *Load));
		return;
	}
	const UDataLayerAsset* const Layer = LayerPath.IsEmpty() ? nullptr : LoadObject<UDataLayerAsset>(nullptr, *LayerPath);
	if (!LayerPath.IsEmpty() && !Layer)
	{
		FContentFiles::Get().Report(*File, Section.Line, FString::Printf(TEXT("DataLayer: expected a data layer that exists, found '%s'"), *LayerPath));
		return;
	}
	ULevelStreaming* Streaming = bAlways ? static_cast<ULevelStreaming*>(NewObject<ULevelStreamingAlwaysLoaded>(&World))
										 : NewObject<ULevelStreamingDynamic>(&World);
	Streaming->SetWorldAsset(TSoftObjectPtr<UWorld>(FSoftObjectPath(Section.Name + TEXT(".") + FPackageName::GetShortName(Section.Name))));
	Streaming->LevelTransform = ReadPlace(Section);
	Streaming->SetShouldBeLoaded(bAlways || Load == TEXT("Now"));
	Streaming->SetShouldBeVisible(bAlways || Load == TEXT("Now"));
	World.AddStreamingLevel(Streaming);
	if (Layer)
	{
		AWorldDataLayers::AddLevelToDataLayer(World, Layer, Streaming);
	}
}

void FMapFile::AddPartition(UWorld& World) const
{
	FContentFiles& Files = FContentFiles::Get();
	if (!File->Sections.ContainsByPredicate([](const FContentSection& Section) { return Section.Kind == TEXT("Grid"); }))
	{
		return;
	}
	const FContentSection& Head = File->Sections[0];
	const FString HashPath = Head.FindWord(TEXT("Hash"));
	UClass* HashClass = HashPath.IsEmpty() ? UWorldPartitionRuntimeSpatialHash::StaticClass()
										   : StaticLoadClass(UWorldPartitionRuntimeSpatialHash::StaticClass(), nullptr, *HashPath, nullptr, LOAD_Quiet);
	if (!HashClass)
	{
		Files.Report(*File, Head.Line, FString::Printf(TEXT("Hash: expected a class of runtime hashes, found '%s'"), *HashPath));
		HashClass = UWorldPartitionRuntimeSpatialHash::StaticClass();
	}
	UWorldPartition* Partition = NewObject<UWorldPartition>(World.GetWorldSettings(), TEXT("WorldPartition"));
	UWorldPartitionRuntimeSpatialHash* Hash = NewObject<UWorldPartitionRuntimeSpatialHash>(Partition, HashClass, TEXT("RuntimeHash"));
	Partition->RuntimeHash = Hash;
	Partition->bEnableServerStreaming = Head.FindWord(TEXT("ServerStreaming")).ToBool();
	World.GetWorldSettings()->SetWorldPartition(Partition);

	FBox Bounds(ForceInit);
	for (const FContentSection& Section : File->Sections)
	{
		if (Section.Kind == TEXT("Actor") && !Section.FindWord(TEXT("Grid")).IsEmpty())
		{
			Bounds += ReadPlace(Section).GetLocation();
		}
	}
	for (const FContentSection& Section : File->Sections)
	{
		if (Section.Kind == TEXT("Grid"))
		{
			FSpatialHashStreamingGrid& Grid = Hash->StreamingGrids.AddDefaulted_GetRef();
			Grid.GridName = FName(*Section.Name);
			Grid.GridIndex = Hash->StreamingGrids.Num() - 1;
			Grid.WorldBounds = Bounds;
			const FString CellSize = Section.FindWord(TEXT("CellSize")), LoadingRange = Section.FindWord(TEXT("LoadingRange"));
			Grid.CellSize = CellSize.IsEmpty() ? Grid.CellSize : FCString::Atoi(*CellSize);
			Grid.LoadingRange = LoadingRange.IsEmpty() ? Grid.LoadingRange : FCString::Atof(*LoadingRange);
			if (Grid.CellSize < 100 || Grid.LoadingRange < 0.f)
			{
				Files.Report(*File, Section.Line, TEXT("expected a CellSize of 100 or more and a LoadingRange that is not negative"));
				Grid.CellSize = FMath::Max(Grid.CellSize, 100);
			}
			Grid.GridLevels.SetNum(Grid.GetGridHelper().Levels.Num());
		}
	}

	for (int32 Index = 1; Index < File->Sections.Num(); ++Index)
	{
		if (File->Sections[Index].Kind == TEXT("Actor") && !File->Sections[Index].FindWord(TEXT("Grid")).IsEmpty())
		{
			AssignActorToCell(World, *Hash, Index);
		}
	}
}

FSpatialHashStreamingGrid& FMapFile::FindOrAddBundleGrid(UWorldPartition& Partition, FName Bundle, const FSpatialHashStreamingGrid& MapGrid)
{
	TObjectPtr<URuntimeSpatialHashExternalStreamingObject>& External = Partition.ContentBundleCells.FindOrAdd(Bundle);
	if (!External)
	{
		External = NewObject<URuntimeSpatialHashExternalStreamingObject>(&Partition);
	}
	if (FSpatialHashStreamingGrid* Known = External->StreamingGrids.FindByPredicate(
			[&MapGrid](const FSpatialHashStreamingGrid& Each) { return Each.GridName == MapGrid.GridName; }))
	{
		return *Known;
	}
	FSpatialHashStreamingGrid& Grid = External->StreamingGrids.Add_GetRef(MapGrid);
	Grid.GridLevels.Empty();
	return Grid;
}

void FMapFile::AssignActorToCell(UWorld& World, UWorldPartitionRuntimeSpatialHash& Hash, int32 SectionIndex) const
{
	const FContentSection& Section = File->Sections[SectionIndex];
	const FString GridName = Section.FindWord(TEXT("Grid"));
	FSpatialHashStreamingGrid* Grid = Hash.StreamingGrids.FindByPredicate(
		[&GridName](const FSpatialHashStreamingGrid& Each) { return Each.GridName == FName(*GridName); });
	if (!Grid)
	{
		FContentFiles::Get().Report(*File, Section.Line, FString::Printf(TEXT("%s: there is no [Grid %s]"), *Section.Name, *GridName));
		PlaceActor(*World.PersistentLevel, SectionIndex);
		return;
	}
	const FVector Location = ReadPlace(Section).GetLocation();
	const FSquare2DGridHelper::FGridLevel Geometry = Grid->GetGridHelper().Levels[0];
	FIntVector2 Coords;
	verify(Geometry.GetCellCoords(FVector2D(Location), Coords)); // the bounds contain all these actors, so there is a cell

	FString CellName = FString::Printf(TEXT("%s_%s_L0_X%d_Y%d"), *World.GetName(), *GridName, Coords.X, Coords.Y);
	if (const FString Bundle = Section.FindWord(TEXT("Bundle")); !Bundle.IsEmpty())
	{
		CellName += TEXT("_") + FPackageName::GetShortName(Bundle);
		Grid = &FindOrAddBundleGrid(*Hash.GetOuterUWorldPartition(), FName(*Bundle), *Grid);
	}
	UWorldPartitionRuntimeLevelStreamingCell* Cell = FindObjectFast<UWorldPartitionRuntimeLevelStreamingCell>(&Hash, FName(*CellName));
	if (!Cell)
	{
		Cell = NewObject<UWorldPartitionRuntimeLevelStreamingCell>(&Hash, FName(*CellName));
		Cell->Map = MakeShared<FMapFile>(*this);
		const FBox2D Square = Geometry.GetCellBounds(Coords);
		Cell->CellBounds = FBox(FVector(Square.Min, -HALF_WORLD_MAX), FVector(Square.Max, HALF_WORLD_MAX));
		Cell->ContentBounds = FBox(ForceInit);
		Cell->SetIsHLOD(File->Sections.ContainsByPredicate(
			[&GridName](const FContentSection& Each) { return Each.Kind == TEXT("Grid") && Each.Name == GridName && Each.FindWord(TEXT("LOD")).ToBool(); }));
		Grid->AddCell(Cell, 0, Coords);
	}
	Cell->ActorSections.Add(SectionIndex);
	Cell->ContentBounds += Location;
}
