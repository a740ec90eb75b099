#pragma once

#include "Buildables/KRBuildableResourceExtractor.h"
#include "Buildings.h"
#include "FindActor.h"
#include "Inventory/KRInventoryComponent.h"
#include "Ports.h"
#include "Resources/KRResourceNode.h"
#include "SetValue.h"

/** Builds an extractor of the sample game, such as "Build_Auger", on a resource and binds it, as a hologram would. */
template<class T = AKRBuildableResourceExtractor> T* BuildOn(AActor* Resource, const TCHAR* Name)
{
	return SpawnBuilding<T>(Resource->GetWorld(), *(FString(TEXT("Extraction/")) + Name), Resource->GetActorLocation(),
		[Resource](T& New) { New.SetExtractableResource(Resource); });
}

/** Returns the node of the start map that has this name. */
inline AKRResourceNode* FindMapNode(UWorld* World, const TCHAR* Name) { return FindActor<AKRResourceNode>(World, Name); }

/** Returns the number of items in the first output slot of an extractor or a portable miner. */
template<class T> int32 CountOutput(const T* Machine) { return Machine->GetOutputInventory()->GetStackFromIndex(0).NumItems; }
