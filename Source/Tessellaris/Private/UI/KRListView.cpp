/*
 * Gives list views a scroll bar style of their own and lets a generic list item choose its row
 * widget, with the list's entry class as the fallback. The slot class puts its content into a
 * vertical box.
 */
#include "UI/KRListView.h"

#include "Styling/AppStyle.h"
#include "UI/KRGenericListModel.h"
#include "Widgets/Views/STableViewBase.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRListView )

UKRListView::UKRListView() { mWidgetBarStyle = FAppStyle::Get().GetWidgetStyle<FScrollBarStyle>( "ScrollBar" ); }

UUserWidget* UKRListView::GetEntryWidgetForItem( const UObject* item ) const { return item ? GetEntryWidgetFromItem<UUserWidget>( item ) : nullptr; }

TSharedRef<STableViewBase> UKRListView::RebuildListWidget()
{
	FListViewConstructArgs Args;
	Args.bAllowFocus = bIsFocusable;
	Args.SelectionMode = SelectionMode;
	// The arguments hold a pointer to the member, not to a local copy that would be gone after
	// this call.
	Args.ScrollBarStyle = &mWidgetBarStyle;
	return ConstructListView( Args );
}

TSubclassOf<UUserWidget> UKRGenericListView::GetDesiredEntryClassForItem( UObject* item ) const
{
	const UKRGenericListItemDescriptor* const Descriptor = Cast<UKRGenericListItemDescriptor>( item );
	UClass* const WidgetClass = IsValid( Descriptor ) ? Descriptor->mWidgetClass.Get() : nullptr;
	return WidgetClass && WidgetClass->IsChildOf<UUserWidget>() ? WidgetClass : Super::GetDesiredEntryClassForItem( item ).Get();
}

void UKRListViewSlot::BuildSlot( TSharedRef<SVerticalBox> verticalBox )
{
	// An empty slot still gets a null widget, and mSlot keeps hold of the Slate slot.
	verticalBox->AddSlot().AutoHeight().Expose( mSlot )[ Content ? Content->TakeWidget() : SNullWidget::NullWidget ];
}
