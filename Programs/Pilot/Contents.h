#pragma once

#include "CoreMinimal.h"

class AActor;
class UKRInventoryComponent;

/** Returns the inventory that the window of a thing takes items into, or null. */
UKRInventoryComponent* FindInput(AActor* Thing);
/** Returns the inventory that the window of a thing gives items out of, or null. */
UKRInventoryComponent* FindOutput(AActor* Thing);
/** Returns the inventory from which a thing takes its fuel, or hands it on; null if it has none. */
UKRInventoryComponent* FindTank(AActor* Thing);
/** Names the fuels of a generator that the players can have by now. The text is empty for other things. */
FString DescribeFuels(AActor* Thing);

/** Tells what the window of a thing shows: what it holds, what it does, and what keeps it from that. Of a sign, returns the texts. */
FString DescribeContents(AActor& Thing);
