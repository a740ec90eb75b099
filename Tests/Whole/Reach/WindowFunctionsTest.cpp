#include "Algo/AnyOf.h"
#include "Buildables/KRBuildable.h"
#include "Containers/StringConv.h"
#include "Equipment/KREquipment.h"
#include "HAL/FileManager.h"
#include "KRSubsystem.h"
#include "Misc/FileHelper.h"
#include "Misc/Paths.h"
#include "UObject/UObjectIterator.h"
#include "UObject/UnrealType.h"

#include <gtest/gtest.h>

// Finds what the windows of a content game could let a player change, while the sample game has no way to it.

namespace
{
	/** Functions that no window of a player is for, with the reason. A name that ends in "::" stands for all functions of a class. */
	const TMap<FString, const TCHAR*> NotForPlayers = {
		{ TEXT("KRActorRepresentationManager::"), TEXT("The things of the world report themselves to the map.") },
		{ TEXT("KRCreatureSubsystem::"), TEXT("Cheats and the rules of the session change creatures.") },
		{ TEXT("KRPhotoModeManager::"), TEXT("Photo mode has no use without a picture.") },
		{ TEXT("KRRadioactivitySubsystem::"), TEXT("Buildings and items report what they emit.") },
		{ TEXT("KRResearchManager::"), TEXT("Cheats switch research off.") },
		{ TEXT("KRResourceSinkSubsystem::"), TEXT("The sinks themselves, and cheats, add coupons.") },
		{ TEXT("KRTutorialIntroManager::"), TEXT("The tutorial goes on by what the players do.") },
		{ TEXT("KRTimeOfDaySubsystem::"), TEXT("The clock belongs to the operator.") },
		{ TEXT("KRWorldEventSubsystem::"), TEXT("World events belong to the operator.") },
		{ TEXT("KRGamePhaseManager::SetGameIsCompleted"), TEXT("The last shipment completes the game.") },
		{ TEXT("KRVehicleSubsystem::RemoveTargetPoint"), TEXT("A path removes its own points.") },
		{ TEXT("KRBlueprintSubsystem::SetActiveBlueprintHologramDescriptor"), TEXT("The build gun calls it when a player chooses a blueprint.") },
		{ TEXT("KRBuildableRadarTower::SetRepresentationText"), TEXT("On the map of the sample game, all watch spires have the name of their kind.") },
		{ TEXT("KRBuildableSubsystem::SetTimelapseBucketHidden"), TEXT("It only shows buildings.") },
		{ TEXT("KRBuildable::SetBuildableHiddenInGame"), TEXT("It only shows buildings.") },
		{ TEXT("KRBuildableAutomatedWorkBench::SetManufacturingSpeed"), TEXT("The class of the bench decides how fast it is.") },
		{ TEXT("KRBuildableJumppad::SetLaunchAngle"), TEXT("The hologram sets it, and clients would not hear of a later change.") },
		{ TEXT("KRBuildableJumppad::SetTrajectoryVisibility"), TEXT("It only shows the arc.") },
		{ TEXT("KRBuildablePipelinePump::SetMaxHeadLift"), TEXT("The class of the pump decides how high it lifts.") },
		{ TEXT("KRBuildablePixelSign::SetPixelColor"), TEXT("The paint of the build gun colours the pixel that it hits.") },
		{ TEXT("KRBuildableRailroadStation::ClearRuleSetTimeRequirement"), TEXT("It belongs to the docking of a train.") },
		{ TEXT("KRBuildableSplitterSmart::AddSortRule"), TEXT("A window sends all rules of a sorter at once.") },
		{ TEXT("KRBuildableSplitterSmart::SetSortRuleAt"), TEXT("A window sends all rules of a sorter at once.") },
		{ TEXT("KRBuildableSplitterSmart::RemoveSortRuleAt"), TEXT("A window sends all rules of a sorter at once.") },
		{ TEXT("KREquipment::SetSelectedConsumableType"), TEXT("Each kind of equipment with a choice has a function of its own.") },
		{ TEXT("KREquipment::AddFirstPersonComponentAndMaterialsEntry"), TEXT("It only shows the equipment.") },
		{ TEXT("KREquipmentZipline::SetWantsToGrab"), TEXT("A key does it.") },
		{ TEXT("KRGolfCartDispenser::SetMaterial"), TEXT("It only shows the preview.") },
		{ TEXT("KRBuildGun::"), TEXT("The keys, the build menu and the hotbar lead to the states of the build gun.") },
		{ TEXT("KRResourceScanner::SetPressingScan"), TEXT("A key does it.") },
		{ TEXT("KRObjectScanner::SetScannableDescriptor"), TEXT("The keys of the scanner go through what it finds.") },
	};

	/** Returns all that the server calls of the sample game and the commands of the client are made of. */
	FString ReadCallers()
	{
		FString All;
		for (const TCHAR* const Folder : { TEXT("Source/SampleContent/Private/"), TEXT("Programs/Pilot/") })
		{
			TArray<FString> Names;
			IFileManager::Get().FindFiles(Names, *(FPaths::ProjectDir() + Folder), TEXT("cpp"));
			EXPECT_FALSE(Names.IsEmpty());
			for (const FString& Name : Names)
			{
				FString Text;
				EXPECT_TRUE(FFileHelper::LoadFileToString(Text, *(FPaths::ProjectDir() + Folder + Name)));
				All += Text;
			}
		}
		return All;
	}

	/** Returns whether the function lets content give a building, a piece of equipment or a subsystem a new value. */
	bool ChangesASetting(const UFunction& Function)
	{
		const FString Name = Function.GetName();
		const auto BeginsName = [&Name](const TCHAR* Verb) { return Name.StartsWith(Verb, ESearchCase::CaseSensitive); };
		const TCHAR* const Verbs[] = { TEXT("Set"), TEXT("Add"), TEXT("Remove"), TEXT("Clear"), TEXT("Create"), TEXT("Sort"), TEXT("FlushPipe") };
		return Function.HasAnyFunctionFlags(FUNC_BlueprintCallable) && !Function.HasAnyFunctionFlags(FUNC_BlueprintPure | FUNC_Const | FUNC_Static | FUNC_Net)
			&& Algo::AnyOf(Verbs, BeginsName);
	}
}

TEST(WindowFunctions, APlayerReachesEachSettingOfABuildingOfEquipmentAndOfASubsystem)
{
	const FString Callers = ReadCallers();
	TArray<FString> Unreached;
	for (const UClass* const Class : TObjectRange<UClass>())
	{
		const bool bHasWindows = Class->IsChildOf<AKRBuildable>() || Class->IsChildOf<AKREquipment>() || Class->IsChildOf<AKRSubsystem>();
		if (!bHasWindows || !Class->GetPathName().StartsWith(TEXT("/Script/Tessellaris.")))
		{
			continue;
		}
		for (const UFunction* const Function : TFieldRange<UFunction>(Class, EFieldIterationFlags::None))
		{
			const FString Name = Class->GetName() + TEXT("::") + Function->GetName();
			const bool bIsExcepted = NotForPlayers.Contains(Name) || NotForPlayers.Contains(Class->GetName() + TEXT("::"));
			const bool bIsReached = Callers.Contains(TEXT(">") + Function->GetName() + TEXT("("), ESearchCase::CaseSensitive);
			if (ChangesASetting(*Function) && !bIsExcepted && !bIsReached)
			{
				Unreached.Add(Name);
			}
		}
	}
	EXPECT_TRUE(Unreached.IsEmpty()) << "No server call of the sample game and no command calls these:\n"
									 << TCHAR_TO_UTF8(*FString::Join(Unreached, TEXT("\n")));
}
