#pragma once

#include "Styling/AppStyle.h"
#include "Widgets/Input/SComboButton.h"
#include "Widgets/Input/SEditableTextBox.h"
#include "Widgets/Views/SListView.h"

/**
 * The Slate widget of a UKRComboBoxSearch: a button, and a menu with a search field above the list of options.
 *
 * Searching collapses the rows that do not match; the list keeps all options. The options are compared as objects, so equal texts are different options.
 */
class TESSELLARIS_API KRSSearchableComboBox : public SComboButton
{
public:
	using SComboListType = SListView<TSharedPtr<FString>>;
	using FOnSelectionChanged = TSlateDelegates<TSharedPtr<FString>>::FOnSelectionChanged;
	using FOnGenerateWidget = TDelegate<TSharedRef<SWidget>( TSharedPtr<FString> )>;

	// clang-format off
	SLATE_BEGIN_ARGS( KRSSearchableComboBox )
		: _ComboBoxStyle( &FAppStyle::Get().GetWidgetStyle<FComboBoxStyle>( "ComboBox" ) )
		, _ButtonStyle( nullptr )
		, _ItemStyle( &FAppStyle::Get().GetWidgetStyle<FTableRowStyle>( "TableView.Row" ) )
		, _ContentPadding( FMargin( 4.f, 2.f, 4.f, 2.f ) )
		, _ForegroundColor( FAppStyle::Get().GetSlateColor( "InvertedForeground" ) )
		, _OptionsSource( nullptr )
		, _MaxListHeight( 450.f )
		, _HasDownArrow( true )
	{}
		/** What the closed button shows. */
		SLATE_DEFAULT_SLOT( FArguments, Content )
		/** The styles must live as long as the widget. */
		SLATE_STYLE_ARGUMENT( FComboBoxStyle, ComboBoxStyle )
		/** Takes the place of the button style inside the combo box style. */
		SLATE_STYLE_ARGUMENT( FButtonStyle, ButtonStyle )
		SLATE_STYLE_ARGUMENT( FTableRowStyle, ItemStyle )
		SLATE_ATTRIBUTE( FMargin, ContentPadding )
		SLATE_ATTRIBUTE( FSlateColor, ForegroundColor )
		/** The owner's options, which are read in place. Required. */
		SLATE_ARGUMENT( const TArray<TSharedPtr<FString>>*, OptionsSource )
		/** Tells the option that was committed, and why. */
		SLATE_EVENT( FOnSelectionChanged, OnSelectionChanged )
		/** Makes the content of a row. */
		SLATE_EVENT( FOnGenerateWidget, OnGenerateWidget )
		/** Called when the button is clicked while the menu is closed. */
		SLATE_EVENT( FSimpleDelegate, OnComboBoxOpening )
		SLATE_ARGUMENT( TSharedPtr<SScrollBar>, CustomScrollbar )
		SLATE_ARGUMENT( TSharedPtr<FString>, InitiallySelectedItem )
		SLATE_ARGUMENT( TOptional<EPopupMethod>, Method )
		/** The largest height of the menu, with its search field. */
		SLATE_ARGUMENT( float, MaxListHeight )
		SLATE_ARGUMENT( bool, HasDownArrow )
	SLATE_END_ARGS()
	// clang-format on

	void Construct( const FArguments& arguments );

	/** Returns the committed option; null if there is none, and after any change of the search text. */
	TSharedPtr<FString> GetSelectedItem() const { return SelectedItem; }
	/** Commits an option of the list, and closes the menu. Null clears the selection. */
	void SetSelectedItem( TSharedPtr<FString> item );
	void ClearSelection();
	/** Call this after every change of the options. */
	void RefreshOptions();

protected:
	/** A click on the open button commits the option that the arrow keys have highlighted. */
	FReply OnButtonClicked() override;

private:
	void OnSearchTextChanged( const FText& newText );
	TSharedRef<ITableRow> GenerateMenuItemRow( TSharedPtr<FString> item, const TSharedRef<STableViewBase>& ownerTable );
	void OnSelectionChanged_Internal( TSharedPtr<FString> item, ESelectInfo::Type selectInfo );
	void OnMenuOpenChanged( bool isOpen );

	const FTableRowStyle* ItemStyle = nullptr;
	FOnSelectionChanged OnSelectionChanged;
	TSharedPtr<FString> SelectedItem;
	TSharedPtr<SEditableTextBox> SearchField;
	TSharedPtr<SComboListType> ComboListView;
	TSharedPtr<SScrollBar> CustomScrollbar;
	FSimpleDelegate OnComboBoxOpening;
	FOnGenerateWidget OnGenerateWidget;
	const TArray<TSharedPtr<FString>>* OptionsSource = nullptr;
};
