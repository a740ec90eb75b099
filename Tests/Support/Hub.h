/*
 * Spawns a hub at a fixed place and then its parts, and enters each part in the hub's own fields
 * before the hub sets up their dismantling and visibility.
 */
#pragma once

#include "Buildables/KRBuildableGenerator.h"
#include "Buildables/KRBuildableHubTerminal.h"
#include "Buildables/KRBuildableTradingPost.h"
#include "Buildings.h"

/** Builds the HUB with its parts, as its hologram does. */
inline AKRBuildableTradingPost* BuildHub(UWorld* World, int32 NumGenerators = 2)
{
	AKRBuildableTradingPost* const Hub = SpawnBuilding<AKRBuildableTradingPost>(World, TEXT("Tutorial/Build_Hub"), FVector(2000, 0, 0));
	for (int32 Index = 0; Index < NumGenerators; ++Index)
	{
		/* The stoves stand in a row along Y: the first at 0, the second at -450. */
		Hub->mGenerators.Add(SpawnBuilding<AKRBuildableGenerator>(World, TEXT("Tutorial/Build_HubStove"), FVector(1550, -450.0 * Index, 20)));
	}
	Hub->mStorage = SpawnBuilding(World, TEXT("Tutorial/Build_HubStorage"), Hub->mStorageLocation->GetComponentLocation());
	Hub->mWorkBench = SpawnBuilding(World, TEXT("Tutorial/Build_HubBench"), Hub->mWorkBenchLocation->GetComponentLocation());
	Hub->mHubTerminal = SpawnBuilding<AKRBuildableHubTerminal>(World, TEXT("Tutorial/Build_HubTerminal"), Hub->mHubTerminalLocation->GetComponentLocation());
	/* The link goes both ways, so the terminal must also be told its hub. */
	Hub->mHubTerminal->mTradingPost = Hub;
	Hub->SetupSubBuildingsDismantleRedirect();
	Hub->UpdateSubBuildingsVisibility();
	return Hub;
}
