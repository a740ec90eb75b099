#include "Buildables/KRBuildableAutomatedWorkBench.h"
#include "Containers/StringConv.h"
#include "ContentClass.h"
#include "Drones/KRDroneVehicle.h"
#include "Equipment/KRAmmoType.h"
#include "Equipment/KRBuildGun.h"
#include "HAL/FileManager.h"
#include "Inventory/KRWorkBench.h"
#include "Misc/FileHelper.h"
#include "Misc/Paths.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRUnlockTypes.h"
#include "Railroad/KRFreightWagon.h"
#include "Resources/KREquipmentDescriptor.h"
#include "Resources/KRVehicleDescriptor.h"
#include "UObject/ContentFiles.h"
#include "UObject/UObjectIterator.h"
#include "WorldFixture.h"

namespace
{
	/** Adds what the players of a command file do, and of those that it plays. A building that they choose and place becomes the line "build NAME". */
	void AddDeeds(const FString& File, TSet<FString>& Deeds)
	{
		FString Text, Chosen;
		EXPECT_TRUE(FFileHelper::LoadFileToString(Text, *(FPaths::ProjectDir() / File))) << TCHAR_TO_UTF8(*File);
		TArray<FString> Lines;
		Text.ParseIntoArrayLines(Lines);
		for (const FString& Line : Lines)
		{
			FString Command, Rest, Name;
			Line.TrimStartAndEnd().Split(TEXT(" "), &Command, &Rest);
			if (Command == TEXT("play"))
			{
				AddDeeds(Rest, Deeds);
			}
			else if (Command == TEXT("choose"))
			{
				Chosen = Rest.StartsWith(TEXT("blueprint ")) ? TEXT("Blueprint") : *Rest;
			}
			else if (Command == TEXT("place"))
			{
				Deeds.Add(TEXT("build ") + Chosen);
			}
			else if (Command == TEXT("craft") && Rest.Split(TEXT(" "), nullptr, &Name))
			{
				Deeds.Add(TEXT("make ") + Name);
			}
			else
			{
				Deeds.Add(Line.TrimStartAndEnd());
			}
		}
	}

	/** Returns what the players do in the files directly in Plays, which are those that tests play. */
	TSet<FString> CollectDeeds()
	{
		TArray<FString> Files;
		IFileManager::Get().FindFiles(Files, *(FPaths::ProjectDir() / TEXT("Plays/*.txt")), true, false);
		TSet<FString> Deeds;
		for (const FString& File : Files)
		{
			AddDeeds(TEXT("Plays") / File, Deeds);
		}
		return Deeds;
	}

	/** Returns whether a recipe is made at a workbench, or at the bench that works by itself. */
	bool IsMadeAtBench(TSubclassOf<UKRRecipe> Recipe)
	{
		return UKRRecipe::GetProducedIn(Recipe).ContainsByPredicate([](const TSubclassOf<UObject>& Producer)
			{ return Producer && (Producer->IsChildOf<UKRWorkBench>() || Producer->IsChildOf<AKRBuildableAutomatedWorkBench>()); });
	}

	/** Returns how a player uses each thing that he can build, drive, hold or make at a bench, as the lines that CollectDeeds returns. */
	TSet<FString> CollectUses()
	{
		TSet<FString> Uses;
		for (const UKRUnlockRecipe* const Unlock : TObjectRange<UKRUnlockRecipe>())
		{
			for (const TSubclassOf<UKRRecipe> Recipe : Unlock->GetRecipesToUnlock())
			{
				const TSubclassOf<UKRItemDescriptor> Product = UKRRecipe::GetDescriptorForRecipe(Recipe);
				const FString Name = UKRRecipe::GetRecipeName(Recipe).ToString();
				if (Product && Product->IsChildOf<UKRBuildDescriptor>())
				{
					Uses.Add(TEXT("build ") + Name);
				}
				else if (Product && Product->IsChildOf<UKRAmmoType>())
				{
					Uses.Add(TEXT("use ammunition ") + UKRItemDescriptor::GetItemName(Product).ToString());
				}
				else if (Product && !Product->IsChildOf<UKREquipmentDescriptor>() && IsMadeAtBench(Recipe))
				{
					Uses.Add(TEXT("make ") + Name);
				}
			}
		}
		for (UClass* const Vehicle : GetContentClasses(UKRVehicleDescriptor::StaticClass()))
		{
			const UClass* const Class = UKRVehicleDescriptor::GetVehicleClass(Vehicle);
			if (!Class->IsChildOf<AKRDroneVehicle>() && !Class->IsChildOf<AKRFreightWagon>()) // These have no driver.
			{
				Uses.Add(TEXT("wait until driving ") + UKRItemDescriptor::GetItemName(Vehicle).ToString());
			}
		}
		for (UClass* const Gear : GetContentClasses(UKREquipmentDescriptor::StaticClass()))
		{
			if (!UKREquipmentDescriptor::GetEquipmentClass(Gear)->IsChildOf<AKRBuildGun>())
			{
				Uses.Add(TEXT("equip ") + UKRItemDescriptor::GetItemName(Gear).ToString());
			}
		}
		return Uses;
	}
}

using UnusedThings = FWorldFixture;

TEST_F(UnusedThings, EveryThingIsUsedInSomePlay)
{
	EXPECT_EQ(FContentFiles::Get().LoadAll(TEXT("/Game/")), 0);
	TArray<FString> Missing = CollectUses().Difference(CollectDeeds()).Array();
	Missing.Sort();
	EXPECT_TRUE(Missing.IsEmpty())
		<< "No play uses these things. Let a file in Plays use them with the lines below; 'build NAME' stands for 'choose NAME' and then 'place'.\n"
		<< TCHAR_TO_UTF8(*FString::Join(Missing, TEXT("\n")));
}
