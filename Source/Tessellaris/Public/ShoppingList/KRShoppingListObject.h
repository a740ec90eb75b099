#pragma once

#include "Inventory/ItemAmount.h"
#include "UObject/Object.h"
#include "KRShoppingListObject.generated.h"

/**
 * One line of a shopping list, as widgets and content see it. Its outer is the UKRShoppingListComponent.
 *
 * Changing the amount edits the list: an amount above 0 puts the object on it, and 0 takes it off.
 */
UCLASS( Abstract, BlueprintType )
class TESSELLARIS_API UKRShoppingListObject : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Shopping List" )
	int32 GetAmount() const { return mAmount; }
	UFUNCTION( BlueprintCallable, Category = "Shopping List" )
	void SetAmount( int32 totalAmount );
	UFUNCTION( BlueprintCallable, Category = "Shopping List" )
	void IncreaseAmount( int32 amountToAdd );
	/** Lowers the amount, but not below 0. */
	UFUNCTION( BlueprintCallable, Category = "Shopping List" )
	void DecreaseAmount( int32 amountToRemove );
	/** Sets the amount to 0 and tells the list, also when it was 0 already. */
	UFUNCTION( BlueprintCallable, Category = "Shopping List" )
	void ClearAmount();

	UFUNCTION( BlueprintPure, Category = "Shopping List" )
	FText GetShoppingListName() const { return Internal_GetShoppingListName(); }
	UFUNCTION( BlueprintPure, Category = "Shopping List" )
	FString GetShoppingListNameAsString() const { return Internal_GetShoppingListName().ToString(); }

	/** Tells the list the new amount. */
	virtual void Native_OnAmountUpdated() {}
	/** Returns what the line stands for, which is its key in the list. */
	virtual UObject* GetIdentifierObject() const PURE_VIRTUAL( UKRShoppingListObject::GetIdentifierObject, return nullptr; );
	/** Adds the cost of the whole amount. A sum that is too large stays at the largest value. */
	virtual void AddCost( TMap<TSubclassOf<UKRItemDescriptor>, int32>& costs ) const PURE_VIRTUAL( UKRShoppingListObject::AddCost, );

protected:
	virtual FText Internal_GetShoppingListName() const { return FText::GetEmpty(); }

	/** Adds a cost mAmount times. */
	void AddCostOfEach( const TArray<FItemAmount>& costOfOne, TMap<TSubclassOf<UKRItemDescriptor>, int32>& costs ) const;

	int32 mAmount = 0;
};

/** A line for a class. Recipes and schematics have a cost. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRShoppingListObject_Class : public UKRShoppingListObject
{
	GENERATED_BODY()

public:
	/** Sets the class and the amount, and tells the list. */
	void Init( TSubclassOf<UObject> subclass, int32 amount );

	UFUNCTION( BlueprintPure, Category = "Shopping List" )
	TSubclassOf<UObject> GetSubclass() const { return mSubclass; }
	UFUNCTION( BlueprintCallable, Category = "Shopping List" )
	void SetSubClass( TSubclassOf<UObject> subclass ) { mSubclass = subclass; }

	void Native_OnAmountUpdated() override;
	UObject* GetIdentifierObject() const override;
	void AddCost( TMap<TSubclassOf<UKRItemDescriptor>, int32>& costs ) const override;

protected:
	FText Internal_GetShoppingListName() const override;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Shopping List" )
	TSubclassOf<UObject> mSubclass;
};

/** A line for an object. Only blueprint descriptors can be put on the list this way. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRShoppingListObject_Object : public UKRShoppingListObject
{
	GENERATED_BODY()

public:
	/** Sets the object and the amount, and tells the list. */
	void Init( UObject* object, int32 amount );

	UFUNCTION( BlueprintPure, Category = "Shopping List" )
	UObject* GetObject() const { return mObject; }
	UFUNCTION( BlueprintCallable, Category = "Shopping List" )
	void SetObject( UObject* object ) { mObject = object; }

	void Native_OnAmountUpdated() override;
	UObject* GetIdentifierObject() const override { return mObject; }
	void AddCost( TMap<TSubclassOf<UKRItemDescriptor>, int32>& costs ) const override;

protected:
	FText Internal_GetShoppingListName() const override;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Shopping List" )
	TObjectPtr<UObject> mObject;
};
