#pragma once

#include "Pilot.h"
#include "Progression/KRSchematic.h"

/** Returns what the open window offers with its prices, or the build menu while the build gun is out. It is empty if there is nothing to choose. */
FString DescribeOffers(const FPilot& Pilot);

/** Lists what a schematic unlocks, such as its recipes. It is empty if there is nothing that a player could use. */
FString DescribeGifts(TSubclassOf<UKRSchematic> Schematic);

/** Tells which milestone, research or purchase unlocks a recipe or a look of this name. It is empty if none does, or if the players have it. */
FString ExplainSource(const FPilot& Pilot, const FString& Name);

/** Returns the schematic of this name that the players can buy now, or null. */
TSubclassOf<UKRSchematic> FindOffer(const FPilot& Pilot, const TArray<ESchematicType>& Types, const FString& Name);
/** Returns why FindOffer has found nothing: what comes first, or that there is no such thing. */
FString ExplainMissingOffer(const FPilot& Pilot, const TArray<ESchematicType>& Types, const FString& Name);
/** Returns why a milestone that was paid for has not been launched: what is still missing, or how long the ship is away. */
FString ExplainMissingLaunch(const FPilot& Pilot, TSubclassOf<UKRSchematic> Milestone);
