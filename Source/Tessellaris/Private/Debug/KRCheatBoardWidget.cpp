/*
 * Shows the cheat board, a filter box above a tree, and turns clicks and keys into cheat calls.
 * The root menu is built once; picking a cheat starts the questions for its parameters, whose
 * options appear as another menu in the same tree, and a reset leads back to the root. After a
 * change of menu or filter, the marks, the list of visible items and the tree have to be refreshed
 * in that order. Filter texts and selections are remembered, for the root in the cheat manager's
 * default object and for a parameter through its cheat.
 */
#include "Debug/KRCheatBoardWidget.h"

#include "Brushes/SlateColorBrush.h"
#include "Debug/KRCheatManager.h"
#include "Engine/GameViewportClient.h"
#include "Engine/LocalPlayer.h"
#include "Engine/World.h"
#include "Framework/Application/SlateApplication.h"
#include "GameFramework/InputModes.h"
#include "GameFramework/PlayerController.h"
#include "Input/Events.h"
#include "Misc/Paths.h"
#include "TimerManager.h"
#include "UI/KRHUD.h"
#include "UI/KRNavigationConfig.h"
#include "UObject/UnrealType.h"
#include "Widgets/Input/SButton.h"
#include "Widgets/Input/SEditableTextBox.h"
#include "Widgets/Layout/SBorder.h"
#include "Widgets/SOverlay.h"
#include "Widgets/Text/STextBlock.h"

SKRCheatBoardWidget::FGetCheatObjects SKRCheatBoardWidget::GetCheatObjects;

namespace
{
	const TCHAR* const CheatBoardTitle = TEXT( "Cheat Board" );
	const FLinearColor CheatBoardShadow( 0.f, 0.f, 0.f, 0.6f );

	FSlateFontInfo MakeCheatBoardFont( int32 size )
	{
		return FSlateFontInfo( FPaths::Combine( FPaths::EngineContentDir(), TEXT( "Slate/Fonts/Roboto-Bold.ttf" ) ), size );
	}
}

void SKRCheatBoardWidget::Construct( const FArguments& inArgs )
{
	mCheatManager = inArgs._CheatManager;
	mPlayerController = mCheatManager->GetPlayerController();
	mRootMenu = MakeShared<FCheatMenuCategory>( nullptr, TEXT( "Root" ) );
	PopulateCheatMenu();
	mRootMenu->SortRecursive();

	// The styles come before the layout, whose filter box takes a pointer to one of them. They are
	// members so that they last as long as the widgets.
	CreateStyles();
	CreateLayout();

	const FCheatBoardParamSelectionData Selection = GetRootCheatMenuSelectionData();
	mCurrentMenu = mRootMenu;
	// Names are compared in lower case, while the remembered text keeps the case in which it was
	// typed.
	mCurrentMenu->FilterElementRecursive( Selection.LastFilterValue.ToLower() );
	CollectVisibleItems();
	// The tree keeps a pointer to mVisibleItems, so it has to be refreshed after each change to
	// that array.
	SAssignNew( mCheatTree, SCheatTreeView )
		.TreeItemsSource( &mVisibleItems )
		.SelectionMode( ESelectionMode::Single )
		.OnGenerateRow( this, &SKRCheatBoardWidget::CheatMenu_OnGenerateRow )
		.OnGetChildren( this, &SKRCheatBoardWidget::CheatMenu_OnGetChildren )
		.OnMouseButtonClick( this, &SKRCheatBoardWidget::CheatMenu_OnMouseClick );
	// The tree holds the board weakly, so the two do not keep each other alive.
	mCheatTree->mCheatBoard = SharedThis( this );
	if( !Selection.LastFilterValue.IsEmpty() )
	{
		mCurrentMenu->ExpandElementRecursive( mCheatTree );
	}
	SelectElementByName( mRootMenu, Selection.LastItemSelectedName );

	if( APlayerController* const Controller = mPlayerController.Get() )
	{
		// From here on input goes to the UI only, until CloseCheatBoard() gives it back to the
		// game.
		Controller->SetInputMode( FInputModeUIOnly().SetWidgetToFocus( mFilterBox ).SetLockMouseToViewportBehavior( EMouseLockMode::DoNotLock ) );
		Controller->SetShowMouseCursor( true );
	}
	FKRNavigationConfig::EnableTabAndNavKeys( true );
	mContentSlot->AttachWidget( mCheatTree.ToSharedRef() );

	// The board is not on the screen yet, and only what is there can have the focus.
	if( const UWorld* const World = mCheatManager->GetWorld() )
	{
		// The delegate holds the board weakly, so nothing is called if it is gone by the next
		// frame.
		World->GetTimerManager().SetTimerForNextTick( FTimerDelegate::CreateSP( this, &SKRCheatBoardWidget::SetFocusOnFilterTextBox ) );
	}
}

void SKRCheatBoardWidget::CreateStyles()
{
	const FLinearColor Highlight( 0.2f, 1.1f, 1.2f );
	mMainTextStyle.SetFont( MakeCheatBoardFont( 18 ) ).SetColorAndOpacity( FLinearColor( 2.f, 2.f, 2.f ) ).SetHighlightColor( Highlight );
	mSecondTextStyle.SetFont( MakeCheatBoardFont( 18 ) ).SetColorAndOpacity( FLinearColor( 2.f, 0.2f, 0.2f ) ).SetHighlightColor( Highlight );
	mCategoryTextStyle.SetFont( MakeCheatBoardFont( 21 ) )
		.SetColorAndOpacity( FLinearColor( 1.f, 0.9f, 0.8f ) )
		.SetHighlightColor( Highlight )
		.SetShadowOffset( FVector2D( -2.0, 4.0 ) )
		.SetShadowColorAndOpacity( CheatBoardShadow );
	mEditableTextBoxStyle.SetFont( MakeCheatBoardFont( 18 ) );
	mButtonStyle.SetNormal( FSlateColorBrush( FLinearColor( 0.13f, 0.13f, 0.13f, 0.7f ) ) )
		.SetHovered( FSlateColorBrush( FLinearColor( 0.7f, 0.4f, 0.2f, 0.8f ) ) )
		.SetPressed( FSlateColorBrush( FLinearColor( 0.02f, 0.03f, 0.03f, 0.8f ) ) )
		.SetDisabled( FSlateColorBrush( FLinearColor( 0.33f, 0.33f, 0.33f, 0.6f ) ) );
}

void SKRCheatBoardWidget::CreateLayout()
{
	// Keeping the focus on commit lets the user go on typing after Enter.
	SAssignNew( mFilterBox, SEditableTextBox )
		.Style( &mEditableTextBoxStyle )
		.Text( FText::FromString( GetRootCheatMenuSelectionData().LastFilterValue ) )
		.ClearKeyboardFocusOnCommit( false )
		.OnTextChanged( this, &SKRCheatBoardWidget::OnInputFilterChanged )
		.OnTextCommitted( this, &SKRCheatBoardWidget::OnInputFilterCommitted );
	mFilterBox->SetOnKeyDownHandler( FOnKeyDown::CreateSP( this, &SKRCheatBoardWidget::OnInputFilterKeyDown ) );
	mFilterBox->SetMinimumDesiredWidth( 250.f );

	const TSharedRef<SWidget> FilterRow = SNew( SHorizontalBox ) + SHorizontalBox::Slot().FillWidth( 1.f )[ mFilterBox.ToSharedRef() ]
		+ SHorizontalBox::Slot().AutoWidth()[ SNew( SButton ).Text( FText::FromString( TEXT( "X" ) ) ).OnClicked( this, &SKRCheatBoardWidget::OnClearFilter ) ];

	// Both slots are kept: the filter row can be hidden through one, and the other can show a
	// different widget in place of the tree.
	const TSharedRef<SWidget> Rows = SNew( SVerticalBox ) + SVerticalBox::Slot().AutoHeight()[ CreateTitle() ]
		+ SVerticalBox::Slot().Expose( mFilterRow ).AutoHeight()[ FilterRow ] + SVerticalBox::Slot().Expose( mContentSlot ).AutoHeight().MaxHeight( 1000.f );

	ChildSlot[ SNew( SOverlay ) + SOverlay::Slot().HAlign( HAlign_Left ).VAlign( VAlign_Top ).Padding( 30.f )[ Rows ] ];
}

TSharedRef<SWidget> SKRCheatBoardWidget::CreateTitle()
{
	// The border keeps only a pointer to the brush, which therefore has to outlive this function.
	static const FSlateColorBrush Background( FLinearColor( 0.05f, 0.05f, 0.05f, 0.8f ) );
	return SNew( SBorder )
		.BorderImage( &Background )
		.Padding( FMargin( 8.f, 4.f ) )[ SAssignNew( mTitleText, STextBlock )
				.Text( FText::FromString( CheatBoardTitle ) )
				.Font( MakeCheatBoardFont( 28 ) )
				.ColorAndOpacity( FSlateColor( FLinearColor( 0.9f, 0.7f, 0.2f, 0.9f ) ) )
				.ShadowColorAndOpacity( CheatBoardShadow )
				.ShadowOffset( FVector2D( -1.0, 2.0 ) ) ];
}

void SKRCheatBoardWidget::CloseCheatBoard()
{
	// The HUD may hold the last reference to the board.
	const TSharedRef<SWidget> Self = AsShared();
	SetVisibility( EVisibility::Collapsed );

	APlayerController* const Controller = mPlayerController.Get();
	// Without a controller there is no input mode to restore and no HUD to tell, so hiding the
	// board is all that is done.
	if( !Controller )
	{
		return;
	}
	Controller->SetShowMouseCursor( false );
	Controller->SetInputMode( FInputModeGameOnly() );
	if( AKRHUD* const HUD = Controller->GetHUD<AKRHUD>() )
	{
		// The content is detached first, then the board leaves the viewport, and the HUD is told
		// last.
		mContentSlot->DetachWidget();
		ChildSlot.DetachWidget();
		const ULocalPlayer* const LocalPlayer = Controller->GetLocalPlayer();
		if( LocalPlayer && LocalPlayer->ViewportClient )
		{
			LocalPlayer->ViewportClient->RemoveViewportWidgetContent( Self );
		}
		HUD->OnCheatBoardClosed();
	}
	// Undoes the call made in Construct().
	FKRNavigationConfig::EnableTabAndNavKeys( false );
}

// ---------------------------------------------------------------------------------------------------------------------
// Lists

void SKRCheatBoardWidget::ShowMenu( const TSharedPtr<FCheatMenuCategory>& menu, const FString& title, const FCheatBoardParamSelectionData& selection )
{
	// An empty title leaves the present one in place.
	if( !title.IsEmpty() )
	{
		mTitleText->SetText( FText::FromString( title ) );
	}
	// A selection belongs to the elements of one menu, so it is dropped when another one is shown,
	// but kept when the same menu is refreshed.
	if( mCurrentMenu != menu )
	{
		mCurrentMenu = menu;
		mCheatTree->ClearSelection();
	}
	// The text has to be in the box before the filter is applied, because that reads it from
	// there.
	mFilterBox->SetText( FText::FromString( selection.LastFilterValue ) );
	if( mContentSlot->GetWidget() != mCheatTree )
	{
		mContentSlot->AttachWidget( mCheatTree.ToSharedRef() );
	}
	mCheatTree->SetVisibility( EVisibility::Visible );
	ApplyFilterWithFilterString( true );
	SetFocusOnFilterTextBox();
	// This comes after the filter, which may have selected the first item: a remembered item takes
	// its place, and without one the first stays selected.
	SelectElementByName( menu, selection.LastItemSelectedName );
}

void SKRCheatBoardWidget::ResetMenu()
{
	SetFilterRowVisible( true );
	// Moving the cheat out ends the questions about its parameters, while the local copy allows it
	// to be selected again below.
	const TSharedPtr<FCheatMenuObject> Cheat = MoveTemp( mCurrentCheat );
	mParameterCursor = nullptr;
	mAskedParameter = nullptr;
	ShowMenu( mRootMenu, CheatBoardTitle, GetRootCheatMenuSelectionData() );
	if( Cheat && !Cheat->bIsFiltered )
	{
		// The list of options had a selection of its own. Without this, the next Enter would start the first cheat of the list.
		SelectElement( Cheat );
		mCheatTree->RequestScrollIntoView( Cheat );
	}

	// Whoever has reset the menu may still move the focus in this frame.
	if( const UWorld* const World = mCheatManager.IsValid() ? mCheatManager->GetWorld() : nullptr )
	{
		World->GetTimerManager().SetTimerForNextTick( FTimerDelegate::CreateSP( this, &SKRCheatBoardWidget::SetFocusOnFilterTextBox ) );
	}
}

void SKRCheatBoardWidget::CollectVisibleItems()
{
	mVisibleItems.Reset();
	// Only the visible children of the current menu are collected. The tree asks for deeper levels
	// itself, and the menu is not shown as a row.
	CheatMenu_OnGetChildren( mCurrentMenu, mVisibleItems );
}

void SKRCheatBoardWidget::ApplyFilterWithFilterString( bool selectFirst )
{
	const FString Filter = mFilterBox->GetText().ToString().ToLower();
	mCurrentMenu->FilterElementRecursive( Filter );
	CollectVisibleItems();
	// All branches are closed first, so that an emptied filter box gives back the short, collapsed
	// list. With a filter the visible ones are opened again below.
	mCheatTree->ClearExpandedItems();
	mCheatTree->RequestTreeRefresh();
	if( !Filter.IsEmpty() )
	{
		mCurrentMenu->ExpandElementRecursive( mCheatTree );
	}

	FElement Selected = GetSelectedElement();
	// A selected item that is still visible stays selected. One that has been filtered out must
	// not, or Enter would start something the user cannot see.
	if( Selected && Selected->bIsFiltered )
	{
		mCheatTree->ClearSelection();
		Selected = nullptr;
	}
	if( Selected )
	{
		Selected->RequestItemExpansion( mCheatTree );
	}
	else if( selectFirst )
	{
		// If nothing matches, this passes null, which SelectElement() ignores.
		SelectElement( mCurrentMenu->GetFirstNonFilteredSubItem() );
	}
}

void SKRCheatBoardWidget::SelectElement( const FElement& element )
{
	if( element )
	{
		// The parents are expanded first, as an item inside a closed category has no row to show
		// the selection.
		element->RequestItemExpansion( mCheatTree );
		mCheatTree->SetSelection( element, ESelectInfo::Direct );
	}
}

void SKRCheatBoardWidget::SelectElementByName( const TSharedPtr<FCheatMenuCategory>& menu, const FString& name )
{
	// An empty name means that nothing was remembered, and the selection is left alone.
	const FElement Element = name.IsEmpty() ? nullptr : menu->FindElement( name, true );
	if( Element )
	{
		SelectElement( Element );
		mCheatTree->RequestScrollIntoView( Element );
	}
}

SKRCheatBoardWidget::FElement SKRCheatBoardWidget::GetSelectedElement() const
{
	const TArray<FElement> Selected = mCheatTree->GetSelectedItems();
	// The tree allows a single selection, so the first item is the only one.
	return Selected.IsEmpty() ? nullptr : Selected[ 0 ];
}

void SKRCheatBoardWidget::CheatMenu_OnGetChildren( FElement element, TArray<FElement>& out_children )
{
	// The type must be known before the cast. Other elements have no children and add nothing.
	if( element && element->GetType() == ECheatMenuElementType::Category )
	{
		for( const FElement& Child : static_cast<const FCheatMenuCategory&>( *element ).Children )
		{
			if( !Child->bIsFiltered )
			{
				out_children.Add( Child );
			}
		}
	}
}

void SKRCheatBoardWidget::CheatMenu_OnMouseClick( FElement element )
{
	mCheatTree->SetSelection( element, ESelectInfo::Direct );
	// A click on an open category closes it, and on a closed one opens it.
	mCheatTree->SetItemExpansion( element, !mCheatTree->IsItemExpanded( element ) );
}

FReply SKRCheatBoardWidget::OnCheatClicked( TSharedRef<FCheatMenuElement> element )
{
	// The choice is stored before the switch below, which may replace the current cheat or go on
	// to the next parameter.
	if( mCurrentMenu == mRootMenu )
	{
		// Without a filter, the list is long and its order tells where the element is.
		FCheatBoardParamSelectionData Selection = GetRootCheatMenuSelectionData();
		Selection.LastItemSelectedName = mFilterBox->GetText().IsEmpty() ? FString() : element->Name;
		SetRootCheatMenuSelectionData( Selection );
	}
	if( IsAsking() )
	{
		// The stored selection is read first and only its item is changed, so that the remembered
		// filter text survives.
		FCheatBoardParamSelectionData Selection = mCurrentCheat->GetParamSelectionData( mAskedParameter->GetFName() );
		Selection.LastItemSelectedName = element->Name;
		mCurrentCheat->SetParamSelectionData( mAskedParameter->GetFName(), Selection );
	}

	switch( element->GetType() )
	{
	case ECheatMenuElementType::Cheat:
		mCurrentCheat = StaticCastSharedRef<FCheatMenuObject>( element );
		// A cursor left over from another cheat must not decide which parameter comes first.
		mParameterCursor = nullptr;
		ShowInputWindowForNextCheatParameter();
		break;
	case ECheatMenuElementType::CheatToggle:
	{
		const FCheatMenuCheatToggle& Toggle = static_cast<const FCheatMenuCheatToggle&>( *element );
		// The present state is read from the getter, so the click flips what is really set and not
		// what the board last showed.
		Toggle.SetCheatToggleState( !Toggle.GetCheatToggleState() );
		break;
	}
	case ECheatMenuElementType::Param:
	{
		const FCheatMenuParam& Option = static_cast<const FCheatMenuParam&>( *element );
		// The option's type picks the value field to read. A text option carries no value that a
		// click could pass on.
		switch( Option.ParamType )
		{
		case ECheatMenuParamType::Bool: return OnBoolParamPicked( Option.BoolValue );
		case ECheatMenuParamType::Number: return OnNumberParamPicked( Option.NumberValue );
		case ECheatMenuParamType::Object: return OnObjectParamPicked( Option.ObjectValue );
		case ECheatMenuParamType::Text: break;
		}
		break;
	}
	// Enter on a selected category ends up here and does nothing.
	case ECheatMenuElementType::Category: break;
	}
	return FReply::Handled();
}

// ---------------------------------------------------------------------------------------------------------------------
// The filter box

void SKRCheatBoardWidget::OnInputFilterChanged( const FText& text ) { ApplyFilterWithFilterString( false ); }

void SKRCheatBoardWidget::OnInputFilterCommitted( const FText& text, ETextCommit::Type commitType )
{
	// The text is remembered only on commit and not with each letter, since each store also writes
	// the config.
	if( mCurrentMenu == mRootMenu )
	{
		FCheatBoardParamSelectionData Selection = GetRootCheatMenuSelectionData();
		Selection.LastFilterValue = text.ToString();
		SetRootCheatMenuSelectionData( Selection );
	}
	if( IsAsking() )
	{
		FCheatBoardParamSelectionData Selection = mCurrentCheat->GetParamSelectionData( mAskedParameter->GetFName() );
		Selection.LastFilterValue = text.ToString();
		mCurrentCheat->SetParamSelectionData( mAskedParameter->GetFName(), Selection );
	}
	// Typing does not select anything, but a commit does. If the text has filtered out the old
	// selection, the first Enter selects the first match and the next one starts it.
	ApplyFilterWithFilterString( true );
}

FReply SKRCheatBoardWidget::OnInputFilterKeyDown( const FGeometry& myGeometry, const FKeyEvent& inKeyEvent )
{
	const FElement Selected = GetSelectedElement();
	// This acts on the item selected before the box commits its text.
	if( inKeyEvent.GetKey() == EKeys::Enter && Selected )
	{
		OnCheatClicked( Selected.ToSharedRef() );
	}
	// Enter is reported as unhandled so that the box still processes it and commits.
	return FReply::Unhandled();
}

FReply SKRCheatBoardWidget::OnClearFilter()
{
	mFilterBox->ClearSelection();
	mFilterBox->SetText( FText::GetEmpty() );
	// Clearing by button also forgets the remembered filter and item, for the root here and for a
	// parameter below.
	if( mCurrentMenu == mRootMenu )
	{
		SetRootCheatMenuSelectionData( FCheatBoardParamSelectionData() );
	}
	if( IsAsking() )
	{
		mCurrentCheat->SetParamSelectionData( mAskedParameter->GetFName(), FCheatBoardParamSelectionData() );
	}
	// No item is selected for the user, as the full list gives no hint of which one is wanted.
	ApplyFilterWithFilterString( false );
	return FReply::Handled();
}

void SKRCheatBoardWidget::SetFocusOnFilterTextBox() const
{
	// Focusing the box again would commit its text.
	if( FSlateApplication::IsInitialized() && !mFilterBox->HasFocusedDescendants() )
	{
		FSlateApplication::Get().SetKeyboardFocus( mFilterBox );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Keys

FReply SKRCheatBoardWidget::OnKeyDown( const FGeometry& myGeometry, const FKeyEvent& inKeyEvent )
{
	// Alt+C closes the board from any menu, while Escape goes back to the root first and closes
	// the board only from there.
	if( inKeyEvent.GetKey() == EKeys::C && inKeyEvent.GetModifierKeys().IsAltDown() )
	{
		CloseCheatBoard();
		return FReply::Handled();
	}
	if( inKeyEvent.GetKey() == EKeys::Escape )
	{
		if( mContentSlot->GetWidget() == mCheatTree && mCurrentMenu == mRootMenu )
		{
			CloseCheatBoard();
		}
		else
		{
			ResetMenu();
		}
		return FReply::Handled();
	}
	return FReply::Unhandled();
}

// Splits the keys between tree and filter box. Enter starts the selected element, the arrows,
// space and Escape stay with the tree, and other keys move the focus to the filter box, so that
// the user can start typing from the list.
FReply SCheatTreeView::OnPreviewKeyDown( const FGeometry& myGeometry, const FKeyEvent& inKeyEvent )
{
	using FBase = STreeView<TSharedPtr<FCheatMenuElement>>;
	const TSharedPtr<SKRCheatBoardWidget> Board = mCheatBoard.Pin();
	const FKey Key = inKeyEvent.GetKey();
	if( Board && Key == EKeys::Enter )
	{
		const TSharedPtr<FCheatMenuElement> Selected = Board->GetSelectedElement();
		return Selected ? Board->OnCheatClicked( Selected.ToSharedRef() ) : FBase::OnPreviewKeyDown( myGeometry, inKeyEvent );
	}
	const bool IsKeyOfList = Key == EKeys::Right || Key == EKeys::Left || Key == EKeys::Up || Key == EKeys::Down || Key == EKeys::SpaceBar
		|| Key == EKeys::Escape;
	// With the filter row hidden there is no box to type into, so the tree keeps the key.
	if( !Board || !Board->IsFilterRowVisible() || IsKeyOfList )
	{
		return FBase::OnPreviewKeyDown( myGeometry, inKeyEvent );
	}
	Board->SetFocusOnFilterTextBox();
	// With all text selected, the next letter typed replaces the old filter.
	Board->mFilterBox->SelectAllText();
	// Tab has done its work by moving the focus and must not move it further. Other keys stay
	// unhandled, so they can still have their effect.
	return Key == EKeys::Tab ? FReply::Handled() : FReply::Unhandled();
}

// ---------------------------------------------------------------------------------------------------------------------

bool SKRCheatBoardWidget::IsFilterRowVisible() const { return mFilterRow->GetWidget()->GetVisibility().IsVisible(); }

void SKRCheatBoardWidget::SetFilterRowVisible( bool isVisible )
{
	// The row is only collapsed and not detached, so the box keeps its text and
	// IsFilterRowVisible() still finds a widget to ask.
	mFilterRow->GetWidget()->SetVisibility( isVisible ? EVisibility::Visible : EVisibility::Collapsed );
}

FCheatBoardParamSelectionData SKRCheatBoardWidget::GetRootCheatMenuSelectionData() { return GetDefault<UKRCheatManager>()->mCheatBoardLastFilterValue; }

void SKRCheatBoardWidget::SetRootCheatMenuSelectionData( const FCheatBoardParamSelectionData& selection )
{
	UKRCheatManager* const Defaults = GetMutableDefault<UKRCheatManager>();
	// The default object is the place that GetRootCheatMenuSelectionData() reads, so a board
	// opened later finds the selection there.
	Defaults->mCheatBoardLastFilterValue = selection;
	Defaults->SaveConfig();
}

void SKRCheatBoardWidget::AddReferencedObjects( FReferenceCollector& collector )
{
	if( mRootMenu )
	{
		mRootMenu->AddReferencedObjects( collector );
	}
	// A parameter's menu may lie outside the root tree, and its options may hold objects, so it is
	// reported separately.
	if( mCurrentMenu && mCurrentMenu != mRootMenu )
	{
		mCurrentMenu->AddReferencedObjects( collector );
	}
	// The keys or values of the filters are objects as well, and this widget has to keep them from
	// being collected.
	collector.AddReferencedObjects( mClassFilters );
	collector.AddReferencedObjects( mAssetFilters );
}
