#pragma once

#include "Engine/DataTable.h"
#include "MVVMViewModelBase.h"
#include "UObject/SoftObjectPtr.h"
#include "KRGenericListModel.generated.h"

class UTexture2D;
class UUserWidget;

/** One entry of a list: an object, and the class of the widget that shows it. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRGenericListItemDescriptor : public UMVVMViewModelBase
{
	GENERATED_BODY()

public:
	/** Returns the object of a descriptor or, if there is none, InObject itself. Returns null unless that is of the class ToClass. */
	UFUNCTION( BlueprintPure, Category = "List" )
	static UObject* CastGenericListItemDescriptor( UObject* InObject, UClass* ToClass );

	/** Null for the list's own entry class. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "List" )
	TObjectPtr<UClass> mWidgetClass;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "List" )
	TObjectPtr<UObject> mObject;
};

/** What a simple list entry shows. Each setter notifies its field if the value changes. */
UCLASS( BlueprintType, Blueprintable )
class TESSELLARIS_API UKRGenericListEntryModel : public UMVVMViewModelBase
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintCallable, Category = "List" )
	void SetTitle( const FText& InTitle );
	UFUNCTION( BlueprintCallable, Category = "List" )
	void SetBody( const FText& InBody );
	UFUNCTION( BlueprintCallable, Category = "List" )
	void SetIcon( const TSoftObjectPtr<UTexture2D>& InIcon );
	UFUNCTION( BlueprintCallable, Category = "List" )
	void SetInnerInfo( UKRGenericListEntryModel* InInner );
	UFUNCTION( BlueprintCallable, Category = "List" )
	void SetIsVisible( bool bInIsVisible );

protected:
	UPROPERTY( BlueprintReadOnly, Category = "List" )
	FText Title;

	UPROPERTY( BlueprintReadOnly, Category = "List" )
	FText Body;

	UPROPERTY( BlueprintReadOnly, Category = "List" )
	TSoftObjectPtr<UTexture2D> Icon;

	/** A nested entry. */
	UPROPERTY( BlueprintReadOnly, Category = "List" )
	TObjectPtr<UKRGenericListEntryModel> InnerInfo;

	UPROPERTY( BlueprintReadOnly, Category = "List" )
	bool bIsVisible = false;
};

/** A view model with a list, of which the user interface makes one widget for each entry. Subclasses fill the list and notify mListEntries. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRGenericListModel : public UMVVMViewModelBase
{
	GENERATED_BODY()

public:
	const TArray<TObjectPtr<UKRGenericListItemDescriptor>>& GetListEntries() const { return mListEntries; }

protected:
	/** Appends an entry without notifying, and loads its widget class. */
	void AddListEntry( const TSoftClassPtr<UUserWidget>& widgetClass, UObject* object );
	/** Empties the list, lets addEntries fill it, and notifies unless the list was and stays empty. */
	void RefillList( TFunctionRef<void()> addEntries );

	/** Returns the rows of a table in their order; none if the table is missing or has another row structure. */
	template<class RowType> static TArray<RowType*> GetTableRows( const UDataTable* table )
	{
		TArray<RowType*> Rows;
		if( IsValid( table ) && table->GetRowStruct() == RowType::StaticStruct() )
		{
			table->GetAllRows( TEXT( "UKRGenericListModel" ), Rows );
		}
		return Rows;
	}

	UPROPERTY( Transient, BlueprintReadOnly, Category = "List" )
	TArray<TObjectPtr<UKRGenericListItemDescriptor>> mListEntries;
};
