#pragma once

#include "Components/ListView.h"
#include "Components/PanelSlot.h"
#include "Widgets/SBoxPanel.h"
#include "KRListView.generated.h"

/** A list view with a style for its scroll bar. */
UCLASS()
class TESSELLARIS_API UKRListView : public UListView
{
	GENERATED_BODY()

public:
	UKRListView();

	/** Returns the widget that shows an item; null if the item is not in view. */
	UFUNCTION( BlueprintPure, Category = "List View" )
	UUserWidget* GetEntryWidgetForItem( const UObject* item ) const;

protected:
	TSharedRef<STableViewBase> RebuildListWidget() override;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "List View" )
	FScrollBarStyle mWidgetBarStyle;
};

/** A list view whose items are UKRGenericListItemDescriptor, which name the class of the widget that shows them. */
UCLASS()
class TESSELLARIS_API UKRGenericListView : public UKRListView
{
	GENERATED_BODY()

protected:
	/** Returns the list's own entry class for an item that names no user widget class. */
	TSubclassOf<UUserWidget> GetDesiredEntryClassForItem( UObject* item ) const override;
};

/** A place in a list that a vertical box draws. */
UCLASS()
class TESSELLARIS_API UKRListViewSlot : public UPanelSlot
{
	GENERATED_BODY()

public:
	/** Puts the content at the end of the box, in a slot as high as the content. */
	void BuildSlot( TSharedRef<SVerticalBox> verticalBox );
	void ReleaseSlateResources( bool releaseChildren ) override { mSlot = nullptr; }

private:
	/** Belongs to the box. */
	SVerticalBox::FSlot* mSlot = nullptr;
};
