#pragma once

#include "HandsFixture.h"
#include "Net/NetSocket.h"

/** Plays with the gear of Content/Travel, which carries players. */
class FGearFixture : public FHandsFixture
{
public:
	~FGearFixture() override { NetSockets::SetLocalConditions(FNetLineConditions()); }

	/** Returns an item such as "KettlePack". */
	static UClass* Gear(const FString& Name) { return LoadContentClass(TEXT("Travel/Desc_") + Name); }

	/** Puts an item into its slot on the server, and waits until the player's client has the equipment too. */
	template<class T> T* Wear(const FPlayer& Player, const FString& Name, int32 NumItems = 1)
	{
		T* const Worn = CastChecked<T>(Slot(Player.OnServer, FInventoryStack(NumItems, Gear(Name))));
		Advance(0.5);
		return Worn;
	}
	/** Returns the player's own view of what he wears or holds. */
	template<class T> static T* Own(const FPlayer& Player, EEquipmentSlot Slot) { return CastChecked<T>(Player.Own->GetEquipmentInSlot(Slot)); }
};
