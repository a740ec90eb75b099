#pragma once

#include "Debug/KRCheatBoardMenuElements.h"
#include "Styling/SlateTypes.h"
#include "UObject/GCObject.h"
#include "Widgets/SBoxPanel.h"
#include "Widgets/SCompoundWidget.h"
#include "Widgets/Views/STreeView.h"

class APlayerController;
class FProperty;
class SEditableTextBox;
class SKRCheatBoardWidget;
class STextBlock;
class UCheatManager;
class UEnum;

/** The list of the cheat board. */
class TESSELLARIS_API SCheatTreeView : public STreeView<TSharedPtr<FCheatMenuElement>>
{
public:
	/** Enter activates the selected element. Keys that do not move in the list lead to the filter box, so that the player can type at any time. */
	FReply OnPreviewKeyDown( const FGeometry& myGeometry, const FKeyEvent& inKeyEvent ) override;

	TWeakPtr<SKRCheatBoardWidget> mCheatBoard;
};

/**
 * A window with all cheats and console commands that the player has, as a tree that can be searched.
 *
 * A cheat with parameters asks for them one after the other, in the same window, and is then called. Whatever the player has typed and picked is remembered
 * in the configuration of the cheat manager. AKRHUD::ToggleCheatBoard opens and closes the board.
 */
class TESSELLARIS_API SKRCheatBoardWidget : public SCompoundWidget, public FGCObject
{
public:
	SLATE_BEGIN_ARGS( SKRCheatBoardWidget )
		: _CheatManager( nullptr )
	{}
	/** Must not be null. */
	SLATE_ARGUMENT( UCheatManager*, CheatManager )
	SLATE_END_ARGS()

	/** Also gives the player's input to the board. */
	void Construct( const FArguments& inArgs );

	/** Removes the board from the screen and gives the player's input back to the game. */
	void CloseCheatBoard();
	/** Returns to the list of all cheats. Drops the cheat whose parameters are being asked, but leaves it selected. */
	void ResetMenu();

	FReply OnKeyDown( const FGeometry& myGeometry, const FKeyEvent& inKeyEvent ) override;
	FReply OnFocusReceived( const FGeometry& myGeometry, const FFocusEvent& inFocusEvent ) override { return FReply::Handled(); }
	bool SupportsKeyboardFocus() const override { return true; }

	void AddReferencedObjects( FReferenceCollector& collector ) override;
	FString GetReferencerName() const override { return TEXT( "KRCheatBoardWidget" ); }

	/** Broadcast when a board collects the objects whose functions it lists. Add objects to the array to have theirs listed too. */
	DECLARE_MULTICAST_DELEGATE_TwoParams( FGetCheatObjects, UCheatManager* /*cheatManager*/, TArray<UObject*>& /*out_objects*/ );
	static FGetCheatObjects GetCheatObjects;

private:
	friend class SCheatTreeView;
	using FElement = TSharedPtr<FCheatMenuElement>;
	using FFilter = TSharedPtr<IKRCheatBoardParameterFilter>;

	// --- The tree of cheats (KRCheatBoardWidget_Population.cpp) ---

	/** Fills the root menu with the functions that are marked for the cheat board, and collects the global filters. */
	void PopulateCheatMenu();
	/** Adds the elements for the functions of one object, and for each the path of its category. */
	void PopulateCheatMenuFromObject( UObject* object, TArray<FElement>& out_elements, TMap<FElement, FString>& out_categoryPaths );
	void AddGlobalParameterFilter( UObject* object, UFunction* function );
	/** Adds an element to the category that the path names. Creates the category if need be. */
	void AddToCategory( const FElement& element, const FString& categoryPath );

	// --- The layout and the lists ---

	void CreateStyles();
	void CreateLayout();
	TSharedRef<SWidget> CreateTitle();

	/** Shows a list. With an empty title, the old one stays. */
	void ShowMenu( const TSharedPtr<FCheatMenuCategory>& menu, const FString& title, const FCheatBoardParamSelectionData& selection );
	/** Filters the current menu by the text of the filter box. With the flag, selects the first visible element unless a visible one is selected. */
	void ApplyFilterWithFilterString( bool selectFirst );
	void CollectVisibleItems();
	/** Selects an element, and expands the categories around it. */
	void SelectElement( const FElement& element );
	/** Selects the first element with the name and scrolls to it. Does nothing if there is none. */
	void SelectElementByName( const TSharedPtr<FCheatMenuCategory>& menu, const FString& name );
	FElement GetSelectedElement() const;

	void OnInputFilterChanged( const FText& text );
	void OnInputFilterCommitted( const FText& text, ETextCommit::Type commitType );
	/** Enter activates the selected element. The filter box then still commits its text. */
	FReply OnInputFilterKeyDown( const FGeometry& myGeometry, const FKeyEvent& inKeyEvent );
	FReply OnClearFilter();
	/** Runs a cheat, flips a toggle or takes an option. */
	FReply OnCheatClicked( TSharedRef<FCheatMenuElement> element );

	void CheatMenu_OnGetChildren( FElement element, TArray<FElement>& out_children );
	TSharedRef<ITableRow> CheatMenu_OnGenerateRow( FElement element, const TSharedRef<STableViewBase>& ownerTable );
	void CheatMenu_OnMouseClick( FElement element );

	void SetFocusOnFilterTextBox() const;
	bool IsFilterRowVisible() const;
	void SetFilterRowVisible( bool isVisible );

	/** What the board remembers of the list of all cheats. */
	static FCheatBoardParamSelectionData GetRootCheatMenuSelectionData();
	static void SetRootCheatMenuSelectionData( const FCheatBoardParamSelectionData& selection );

	// --- The parameters of a cheat (KRCheatBoardWidget_Parameters.cpp) ---

	/** Moves on to the next parameter of the current cheat and returns it, with what is remembered of it. Returns null behind the last one. */
	FProperty* GotoNextParameterProperty( FCheatBoardParamSelectionData& out_selection );
	/** Asks for a parameter. With null, calls the cheat. */
	void ShowInputWindowForProperty( FProperty* property, const FCheatBoardParamSelectionData& selection );
	void ShowInputWindowForNextCheatParameter();
	void ShowInputWindowForBoolProperty( const FCheatBoardParamSelectionData& selection );
	void ShowInputWindowForEnum( const UEnum* enumType, const FCheatBoardParamSelectionData& selection );
	void ShowInputWindowForNumber( const FCheatBoardParamSelectionData& selection );
	void ShowInputWindowForText( const FProperty* property, const FCheatBoardParamSelectionData& selection );
	/** Puts a box into the content slot, into which the player types the value. */
	void ShowInputBox( const FString& text, const FText& hint );
	void SetFocusOnButtonSlot() const;
	void CallCurrentCheat();

	/** Each of these writes the player's answer into the asked parameter, and goes on to the next one. */
	FReply OnBoolParamPicked( bool value );
	FReply OnNumberParamPicked( int64 value );
	FReply OnObjectParamPicked( TObjectPtr<UObject> value );
	/** Only takes a text that was committed with Enter. */
	void OnInputTextCommitted( const FText& text, ETextCommit::Type commitType );
	/** Returns whether the player is being asked for a parameter. */
	bool IsAsking() const { return mCurrentCheat && mAskedParameter; }

	/** Return the filter of the nearest base class that has one, or a filter that passes everything. */
	FFilter ResolveGlobalParameterFilterForClass( const UClass* inClass ) const { return ResolveFilter( mClassFilters, inClass ); }
	FFilter ResolveGlobalParameterFilterForAsset( const UClass* assetClass ) const { return ResolveFilter( mAssetFilters, assetClass ); }
	static FFilter ResolveFilter( const TMap<UClass*, FFilter>& filters, const UClass* inClass );
	/** Returns the cheat's own filter for the parameter, or the global one. */
	FFilter GetFilterOfAskedParameter( const FFilter& globalFilter ) const;
	/** Lists the classes that derive from the base class, without abstract and deprecated ones. */
	void ShowInputForClass( const UClass* baseClass, const FFilter& filter, const FCheatBoardParamSelectionData& selection );
	/** Lists the assets of exactly this class. */
	void ShowInputForAsset( const UClass* assetClass, const FFilter& filter, const FCheatBoardParamSelectionData& selection );

	// --- The rows (KRCheatBoardWidget_Rows.cpp) ---

	TSharedRef<SWidget> CreateWidgetForToggleCheat( const TSharedRef<FCheatMenuCheatToggle>& toggle );
	TSharedRef<SWidget> CreateWidgetForExecCheat( const TSharedRef<FCheatMenuObject>& cheat );
	TSharedRef<SWidget> CreateWidgetForParameterSelection( const TSharedRef<FCheatMenuParam>& option );
	TSharedRef<SWidget> CreateWidgetForBoolParamProperty( const FCheatMenuParam& option );
	TSharedRef<SWidget> CreateWidgetForNumberParamProperty( const FCheatMenuParam& option );
	TSharedRef<SWidget> CreateWidgetForObjectParamProperty( const FCheatMenuParam& option );
	TSharedRef<SWidget> CreateWidgetForTextParamProperty( const FCheatMenuParam& option ) const;

	TWeakObjectPtr<UCheatManager> mCheatManager;
	/** The player may lose his cheat manager while the board is open, and then still has to get his input back. */
	TWeakObjectPtr<APlayerController> mPlayerController;

	/** All cheats. */
	TSharedPtr<FCheatMenuCategory> mRootMenu;
	/** The root menu, or the options for a parameter. */
	TSharedPtr<FCheatMenuCategory> mCurrentMenu;
	/** The children of the current menu that the filter shows. */
	TArray<FElement> mVisibleItems;

	/** The filters for all parameters that take a class, by the base of that class, and those for assets, by the class of the asset. */
	TMap<UClass*, FFilter> mClassFilters;
	TMap<UClass*, FFilter> mAssetFilters;

	/** The cheat whose parameters are being asked, or null. */
	TSharedPtr<FCheatMenuObject> mCurrentCheat;
	/** The last parameter that was reached. */
	FProperty* mParameterCursor = nullptr;
	/** The parameter that gets the next answer. */
	FProperty* mAskedParameter = nullptr;

	TSharedPtr<STextBlock> mTitleText;
	TSharedPtr<SEditableTextBox> mFilterBox;
	TSharedPtr<SCheatTreeView> mCheatTree;
	SVerticalBox::FSlot* mFilterRow = nullptr;
	/** Holds the list, or the box for a typed value. */
	SVerticalBox::FSlot* mContentSlot = nullptr;

	FTextBlockStyle mMainTextStyle;
	FTextBlockStyle mSecondTextStyle;
	FTextBlockStyle mCategoryTextStyle;
	FEditableTextBoxStyle mEditableTextBoxStyle;
	FButtonStyle mButtonStyle;
};
