#pragma once

#include "Inventory/ItemAmount.h"

class AActor;
class AKRCharacterPlayer;
class AKRHologram;
class UKRInventoryComponent;

/** Returns a place as the commands take it, such as "100 -250 0". */
FString DescribePlace(const FVector& Place);

/** Returns the name by which a player knows a building, a crate, a pickup, a node or another player. It is empty for other actors. */
FString GetThingName(AActor* Actor);

/** Returns the nearest thing of this name other than the character itself, or null. */
AActor* FindNearestThing(const AKRCharacterPlayer& Character, const FString& Name);

/** Returns the hologram that the character's build gun holds, or null. */
AKRHologram* FindHologram(const AKRCharacterPlayer& Character);

/** Returns the actor that the character's build gun aims at while he holds it, and otherwise his best usable actor. May be null. */
AActor* FindTarget(const AKRCharacterPlayer& Character);

/** Returns the item class of this name, whether or not the player has such an item; null if there is none. */
TSubclassOf<UKRItemDescriptor> FindItemClass(const FString& Name);

/** Returns how many items of this name an inventory holds. */
int32 CountItems(const UKRInventoryComponent& Inventory, const FString& Name);

/** Returns a list such as "5 Clay, 0.5 m³ Water", in the order of the names. */
FString DescribeAmounts(const TArray<FItemAmount>& Amounts);
/** Returns such a list of what an inventory holds; null counts as an empty one. */
FString DescribeInventory(const UKRInventoryComponent* Inventory);

/** Lists the items in the character's inventory and in his arms slots, and what he wears. */
FString DescribeBelongings(const AKRCharacterPlayer& Character);

/** Lists what waits in the character's upload slots, and tells whether the central storage takes it. Returns an empty text if nothing waits. */
FString DescribeUploads(const AKRCharacterPlayer& Character);

/** Lists what all players can fetch out of the central storage. Returns an empty text if it is empty. */
FString DescribeCentralStorage(const UWorld& World);

/** Tells where the character stands and what he looks at. */
FString DescribeView(AKRCharacterPlayer& Character);

/** Lists the names of the nearest things around the character, for a player who does not know what to walk to. */
FString DescribeSurroundings(const AKRCharacterPlayer& Character);

/** Tells where the character's hologram stands, what it costs, and why it cannot be built there. While he dismantles, tells why he cannot. */
FString DescribePlacement(const AKRCharacterPlayer& Character);
