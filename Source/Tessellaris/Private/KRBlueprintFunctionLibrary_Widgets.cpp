/*
 * Searches widget trees by class and visibility, steps between neighboring widgets, empties panels
 * and queues popups. Downward searches share VisitWidgets, which also enters nested user widgets,
 * while upward searches share FindWidgetAround, which leaves them again through their widget tree.
 * The popup functions find the base UI through the player's HUD and hand it a filled FPopupData.
 * Without a controller, a matching HUD or a base UI they do nothing, and the popup delegates are
 * not called.
 */
#include "KRBlueprintFunctionLibrary.h"

#include "Blueprint/WidgetTree.h"
#include "Components/PanelWidget.h"
#include "Framework/Application/SlateApplication.h"
#include "GameFramework/PlayerController.h"
#include "UI/KRBaseUI.h"
#include "UI/KRHUD.h"
#include "UI/KRPopupWidgetContent.h"

// ---------------------------------------------------------------------------------------------------------------------
// Widget trees

/** Visits a widget and what is inside it, parents first, until the visitor returns true. Returns whether it did. */
static bool VisitWidgets( UWidget* widget, TFunctionRef<bool( UWidget& )> visitor )
{
	// A null widget counts as not found, so the result is true here only if the visitor stopped
	// the search.
	if( !widget || visitor( *widget ) )
	{
		return widget != nullptr;
	}
	if( const UPanelWidget* const Panel = Cast<UPanelWidget>( widget ) )
	{
		// A true result is passed up through every level of the recursion, so no sibling is
		// visited after a match.
		for( UWidget* const Child : Panel->GetAllChildren() )
		{
			if( VisitWidgets( Child, visitor ) )
			{
				return true;
			}
		}
		return false;
	}
	// A user widget is not a panel. Its content hangs on the root of its own tree, so the search
	// has to enter there.
	const UUserWidget* const UserWidget = Cast<UUserWidget>( widget );
	return UserWidget && VisitWidgets( UserWidget->GetRootWidget(), visitor );
}

/** Returns the panel of a widget or, for the root of a widget tree, the user widget that the tree belongs to. */
static UWidget* FindWidgetAround( const UWidget& widget )
{
	// The root of a tree has no panel, but its outer is the widget tree, whose outer is the user
	// widget. This step lets upward searches cross from the inside of a user widget to the panel
	// that holds it.
	const UWidgetTree* const Tree = Cast<UWidgetTree>( widget.GetOuter() );
	return widget.GetParent() ? widget.GetParent() : Tree ? Cast<UWidget>( Tree->GetOuter() ) : nullptr;
}

void UKRBlueprintFunctionLibrary::GetAllWidgetsOfClassInHierarchy( UWidget* hierarchyContext, TSubclassOf<UWidget> widgetClass, TArray<UWidget*>& foundWidgets )
{
	UWidget* Top = hierarchyContext;
	// Climbs by panels only, so the search stays within the tree of the given widget and does not
	// cross into the user widget around it.
	while( Top && Top->GetParent() )
	{
		Top = Top->GetParent();
	}
	// The array serves as the queue of a breadth-first search: children are appended while the
	// index moves on, so widgets are found level by level. A null context leaves one null entry,
	// which the checks in the loop skip.
	TArray<UWidget*> Queue = { Top };
	for( int32 Index = 0; Index < Queue.Num(); ++Index )
	{
		if( const UPanelWidget* const Panel = Cast<UPanelWidget>( Queue[ Index ] ) )
		{
			// Only panels are expanded. Nested user widgets can be found themselves, but their
			// content is not searched, unlike in the functions built on VisitWidgets.
			Queue.Append( Panel->GetAllChildren() );
		}
		if( Queue[ Index ] && widgetClass && Queue[ Index ]->IsA( widgetClass ) )
		{
			foundWidgets.Add( Queue[ Index ] );
		}
	}
}

void UKRBlueprintFunctionLibrary::GetAllChildWidgetsOfClass( UWidget* rootWidget, TSubclassOf<UWidget> widgetClass, TArray<UWidget*>& foundWidgets )
{
	// The root itself is tested too and is part of the result if it matches.
	GetAllChildWidgetsOfAnyClass( rootWidget, { widgetClass }, foundWidgets );
}

void UKRBlueprintFunctionLibrary::GetAllChildWidgetsOfAnyClass(
	UWidget* rootWidget, const TArray<TSubclassOf<UWidget>>& widgetClasses, TArray<UWidget*>& foundWidgets )
{
	VisitWidgets( rootWidget,
		[ & ]( UWidget& widget )
		{
			// A widget that matches several of the classes is still added once, because the test
			// stops at the first match. Null classes match nothing.
			if( widgetClasses.ContainsByPredicate( [ &widget ]( TSubclassOf<UWidget> Class ) { return Class && widget.IsA( Class ); } ) )
			{
				foundWidgets.Add( &widget );
			}
			// Returning false keeps the visit going, so all matches are collected.
			return false;
		} );
}

static bool IsVisibilityVisible( ESlateVisibility visibility ) { return visibility != ESlateVisibility::Collapsed && visibility != ESlateVisibility::Hidden; }

void UKRBlueprintFunctionLibrary::GetVisibleChildWidgetsOfClass(
	UWidget* rootWidget, TSubclassOf<UWidget> widgetClass, bool bUseIsReallyVisible, TArray<UWidget*>& foundWidgets )
{
	VisitWidgets( rootWidget,
		[ & ]( UWidget& widget )
		{
			// The plain check looks only at the widget's own setting, so a visible child of a
			// collapsed panel is still listed. With bUseIsReallyVisible the widgets around it must
			// be visible too, which costs a climb to the top for each match.
			if( widgetClass && widget.IsA( widgetClass )
				&& ( bUseIsReallyVisible ? IsReallyVisible( &widget ) : IsVisibilityVisible( widget.GetVisibility() ) ) )
			{
				foundWidgets.Add( &widget );
			}
			return false;
		} );
}

UWidget* UKRBlueprintFunctionLibrary::GetFirstChildWidgetOfClass( UWidget* rootWidget, TSubclassOf<UWidget> widgetClass )
{
	UWidget* Found = nullptr;
	VisitWidgets( rootWidget,
		[ & ]( UWidget& widget )
		{
			// Parents are visited first, so the root wins if it matches, and an outer match comes
			// before one inside it. A null class finds nothing.
			Found = widgetClass && widget.IsA( widgetClass ) ? &widget : nullptr;
			return Found != nullptr;
		} );
	return Found;
}

UWidget* UKRBlueprintFunctionLibrary::GetFirstParentWidgetOfClass( UWidget* childWidget, TSubclassOf<UWidget> widgetClass )
{
	// The search starts above the child, so the child itself is not returned even if it has the
	// class.
	UWidget* Widget = childWidget && widgetClass ? FindWidgetAround( *childWidget ) : nullptr;
	while( Widget && !Widget->IsA( widgetClass ) )
	{
		Widget = FindWidgetAround( *Widget );
	}
	return Widget;
}

bool UKRBlueprintFunctionLibrary::IsReallyVisible( const UWidget* Widget )
{
	if( !Widget )
	{
		return false;
	}
	// Starts with the widget itself and climbs through panels and user widgets. One hidden level
	// is enough to return false.
	for( const UWidget* Each = Widget; Each; Each = FindWidgetAround( *Each ) )
	{
		// IsVisible asks the live Slate widget, so a widget that has not been constructed yet
		// counts as hidden.
		if( !Each->IsVisible() )
		{
			return false;
		}
	}
	return true;
}

bool UKRBlueprintFunctionLibrary::HasAnyVisibleChildren( const UPanelWidget* Parent )
{
	// Looks only at direct children and their own state. It can be true while the parent itself is
	// hidden.
	return Parent && Parent->GetAllChildren().ContainsByPredicate( []( const UWidget* child ) { return child && child->IsVisible(); } );
}

UWidget* UKRBlueprintFunctionLibrary::GetPreviousChild( const UWidget* widget )
{
	const UPanelWidget* const Panel = widget ? widget->GetParent() : nullptr;
	// For the first child the index becomes -1, which GetChildAt answers with null, so there is no
	// wrap to the last child.
	return Panel ? Panel->GetChildAt( Panel->GetChildIndex( widget ) - 1 ) : nullptr;
}

UWidget* UKRBlueprintFunctionLibrary::GetNextChild( const UWidget* widget )
{
	const UPanelWidget* const Panel = widget ? widget->GetParent() : nullptr;
	// One past the last child is likewise out of range and gives null.
	return Panel ? Panel->GetChildAt( Panel->GetChildIndex( widget ) + 1 ) : nullptr;
}

void UKRBlueprintFunctionLibrary::RemoveAndReleaseAllChildsFromPanel( AKRHUD* hud, UPanelWidget* panelWidget )
{
	// Removing index 0 moves the rest down, so the children leave in order until the panel is
	// empty.
	while( panelWidget && panelWidget->HasAnyChildren() )
	{
		RemoveAndReleaseChildFromPanel( hud, panelWidget, 0 );
	}
}

void UKRBlueprintFunctionLibrary::RemoveAndReleaseChildFromPanel( AKRHUD* hud, UPanelWidget* panelWidget, int32 index )
{
	UWidget* const Child = panelWidget ? panelWidget->GetChildAt( index ) : nullptr;
	// The pool keeps the child constructed, so it must get it before the panel lets go of it.
	if( UUserWidget* const UserWidget = Cast<UUserWidget>( Child ); UserWidget && hud )
	{
		hud->ReleaseWidget( UserWidget );
	}
	// Children that are not user widgets, or a call without a HUD, skip the release and are only
	// removed.
	if( panelWidget )
	{
		panelWidget->RemoveChildAt( index );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Popups

static UKRBaseUI* FindBaseUI( const APlayerController* controller )
{
	// The typed GetHUD gives null if the HUD has another class, so such players get no popups.
	const AKRHUDBase* const HUD = controller ? controller->GetHUD<AKRHUDBase>() : nullptr;
	return HUD ? HUD->GetBaseUI() : nullptr;
}

/** Fills in what all popups have in common. */
static FPopupData MakePopupData( const FText& title, const FText& body, EPopupId id, UObject* instigator, bool restoreFocusOnClose )
{
	FPopupData Data;
	Data.Title = title;
	Data.Body = body;
	Data.ID = id;
	Data.Instigator = instigator;
	// The focus has to be read now, before the popup opens and takes it. Only the first Slate user
	// is considered.
	if( restoreFocusOnClose && FSlateApplication::IsInitialized() )
	{
		Data.RestoreFocusWidget = FSlateApplication::Get().GetUserFocusedWidget( 0 );
	}
	return Data;
}

void UKRBlueprintFunctionLibrary::AddPopup( APlayerController* controller, FText Title, FText Body, const FPopupConfirmClicked& ConfirmClickDelegate,
	EPopupId PopupID, TSubclassOf<UUserWidget> popupClass, UObject* popupInstigator )
{
	if( UKRBaseUI* const BaseUI = FindBaseUI( controller ) )
	{
		// This variant has no option to restore the focus, and it reports the confirm click rather
		// than the closing.
		FPopupData Data = MakePopupData( Title, Body, PopupID, popupInstigator, false );
		Data.PopupClass = popupClass;
		Data.PopupConfirmClickedDelegate = ConfirmClickDelegate;
		BaseUI->AddPopupToQueue( Data );
	}
}

void UKRBlueprintFunctionLibrary::AddPopupWithCloseDelegate( APlayerController* controller, FText Title, FText Body, const FPopupClosed& CloseDelegate,
	EPopupId PopupID, TSubclassOf<UUserWidget> popupClass, UObject* popupInstigator, bool restoreFocusOnClose )
{
	if( UKRBaseUI* const BaseUI = FindBaseUI( controller ) )
	{
		FPopupData Data = MakePopupData( Title, Body, PopupID, popupInstigator, restoreFocusOnClose );
		Data.PopupClass = popupClass;
		// The close delegate is set instead of the confirm delegate, which stays unbound here.
		Data.PopupClosedDelegate = CloseDelegate;
		BaseUI->AddPopupToQueue( Data );
	}
}

void UKRBlueprintFunctionLibrary::AddPopupWithContent( APlayerController* controller, FText Title, FText Body, const FPopupClosed& CloseDelegate,
	UKRPopupWidgetContent* Content, EPopupId PopupID, UObject* popupInstigator, bool restoreFocusOnClose )
{
	if( UKRBaseUI* const BaseUI = FindBaseUI( controller ) )
	{
		FPopupData Data = MakePopupData( Title, Body, PopupID, popupInstigator, restoreFocusOnClose );
		// The content widget is handed over in place of a popup class, so PopupClass keeps its
		// default.
		Data.PopupContent = Content;
		Data.PopupClosedDelegate = CloseDelegate;
		BaseUI->AddPopupToQueue( Data );
	}
}

void UKRBlueprintFunctionLibrary::ClosePopup( APlayerController* controller )
{
	if( UKRBaseUI* const BaseUI = FindBaseUI( controller ) )
	{
		BaseUI->ClosePopup();
	}
}

void UKRBlueprintFunctionLibrary::ClearPopupQueueOfClass( APlayerController* controller, TSubclassOf<UUserWidget> widgetClass )
{
	if( UKRBaseUI* const BaseUI = FindBaseUI( controller ) )
	{
		BaseUI->ClearPopupQueueOfClass( widgetClass );
	}
}

void UKRBlueprintFunctionLibrary::ClearPopupQueueOfContentClass( APlayerController* controller, TSubclassOf<UUserWidget> contentClass )
{
	if( UKRBaseUI* const BaseUI = FindBaseUI( controller ) )
	{
		BaseUI->ClearPopupQueueAndPopupOfContentClass( contentClass );
	}
}
