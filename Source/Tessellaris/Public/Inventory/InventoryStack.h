#pragma once

#include "KRDynamicStruct.h"
#include "Resources/KRItemDescriptor.h"
#include "InventoryStack.generated.h"

class AActor;

/** One item: its descriptor class and, if it has one, its own state. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FInventoryItem
{
	GENERATED_BODY()

	/** The item of an empty slot. */
	static const FInventoryItem NullInventoryItem;

	FInventoryItem() = default;
	explicit FInventoryItem( TSubclassOf<UKRItemDescriptor> itemClass )
		: ItemClass( itemClass )
	{}

	void SetItemClass( TSubclassOf<UKRItemDescriptor> itemClass ) { ItemClass = itemClass; }
	void SetItemState( const FKRDynamicStruct& itemState ) { ItemState = itemState; }

	/** Returns whether the item has a valid descriptor class. Must stay cheap: machines call it for every slot in every tick. */
	bool IsValid() const
	{
		static const UClass* const Base = UKRItemDescriptor::StaticClass();
		const UClass* const Class = ItemClass.DebugAccessRawClassPtr();
		return Class && Class->IsChildOf( Base );
	}
	/** Returns whether the item is of exactly this class. itemClass must be a valid item class. */
	bool IsOf( const UClass* itemClass ) const { return ItemClass.DebugAccessRawClassPtr() == itemClass; }
	/** Items with a state never share a stack with others. */
	bool HasState() const { return ItemState.IsValid(); }

	/** Reads or writes the item's class and state. */
	bool Serialize( FArchive& ar );
	friend FArchive& operator<<( FArchive& ar, FInventoryItem& item )
	{
		item.Serialize( ar );
		return ar;
	}
	void AddStructReferencedObjects( FReferenceCollector& collector ) { ItemState.AddStructReferencedObjects( collector ); }

	/** Converts the state actor of an item from an old save into an item state, and destroys the actor. Call it after loading. */
	void Internal_ConvertLegacyItemState();

	/** The stack size that an inventory has looked up for this item; 0 or -1 if none has yet. It is copied with the item. */
	mutable int32 CachedStackSize = INDEX_NONE;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Inventory" )
	TSubclassOf<UKRItemDescriptor> ItemClass;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Inventory" )
	FKRDynamicStruct ItemState;

	/** The actor that held the item's state in an old save. Set only between loading and Internal_ConvertLegacyItemState. */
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

/** A number of identical items: the contents of one inventory slot. */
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
