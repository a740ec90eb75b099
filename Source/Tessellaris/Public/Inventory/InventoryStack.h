#pragma once

#include "KRDynamicStruct.h"
#include "Resources/KRItemDescriptor.h"
#include "InventoryStack.generated.h"

class AActor;

/** One item: its kind, and a state if it has one of its own. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FInventoryItem
{
	GENERATED_BODY()

	/** What stands in an empty slot. */
	static const FInventoryItem NullInventoryItem;

	FInventoryItem() = default;
	explicit FInventoryItem( TSubclassOf<UKRItemDescriptor> itemClass )
		: ItemClass( itemClass )
	{}

	void SetItemClass( TSubclassOf<UKRItemDescriptor> itemClass ) { ItemClass = itemClass; }
	void SetItemState( const FKRDynamicStruct& itemState ) { ItemState = itemState; }

	/** Machines ask this for every slot, in every tick. */
	bool IsValid() const
	{
		static const UClass* const Base = UKRItemDescriptor::StaticClass();
		const UClass* const Class = ItemClass.DebugAccessRawClassPtr();
		return Class && Class->IsChildOf( Base );
	}
	/** Whether it is exactly of this kind, which must be one. */
	bool IsOf( const UClass* itemClass ) const { return ItemClass.DebugAccessRawClassPtr() == itemClass; }
	/** Items with a state never share a stack with others. */
	bool HasState() const { return ItemState.IsValid(); }

	/** The kind and the state. */
	bool Serialize( FArchive& ar );
	friend FArchive& operator<<( FArchive& ar, FInventoryItem& item )
	{
		item.Serialize( ar );
		return ar;
	}
	void AddStructReferencedObjects( FReferenceCollector& collector ) { ItemState.AddStructReferencedObjects( collector ); }

	/** After loading: turns the actor that old saves kept the state in into a state, and ends it. */
	void Internal_ConvertLegacyItemState();

	/** The stack size that an inventory found for this item; 0 and -1 if none did. It goes along with copies. */
	mutable int32 CachedStackSize = INDEX_NONE;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Inventory" )
	TSubclassOf<UKRItemDescriptor> ItemClass;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Inventory" )
	FKRDynamicStruct ItemState;

	/** Only for a moment, in items from old saves. */
	UPROPERTY( Transient )
	TObjectPtr<AActor> LegacyItemStateActor;
};

template<> struct TStructOpsTypeTraits<FInventoryItem> : public TStructOpsTypeTraitsBase2<FInventoryItem>
{
	enum
	{
		WithSerializer = true,
		WithAddStructReferencedObjects = true,
	};
};

/** Equal items together: what one slot of an inventory holds. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FInventoryStack
{
	GENERATED_BODY()

	FInventoryStack() = default;
	explicit FInventoryStack( const FInventoryItem& item )
		: Item( item )
		, NumItems( 1 )
	{}
	FInventoryStack( int32 numItems, TSubclassOf<UKRItemDescriptor> itemClass )
		: Item( itemClass )
		, NumItems( numItems )
	{}

	bool HasItems() const { return NumItems > 0 && Item.IsValid(); }

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Inventory" )
	FInventoryItem Item;

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Inventory" )
	int32 NumItems = 0;
};
