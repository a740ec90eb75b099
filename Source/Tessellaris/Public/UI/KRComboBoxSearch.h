#pragma once

#include "Components/Widget.h"
#include "Styling/SlateTypes.h"
#include "KRComboBoxSearch.generated.h"

class KRSSearchableComboBox;
class SBox;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnSelectionChangedEvent, FString, SelectedItem, ESelectInfo::Type, SelectionType );
DECLARE_DYNAMIC_MULTICAST_DELEGATE( FOnOpeningEvent );

/**
 * Lets the player choose one of several texts, and search them.
 *
 * A function that takes a text finds the first option that equals it, whatever the case of the letters. Several options may have the same text.
 */
UCLASS()
class TESSELLARIS_API UKRComboBoxSearch : public UWidget
{
	GENERATED_BODY()

public:
	UKRComboBoxSearch();

	void PostInitProperties() override;
	void PostLoad() override;
	void Serialize( FArchive& ar ) override;
	void ReleaseSlateResources( bool releaseChildren ) override;

	// --- Options ---

	UFUNCTION( BlueprintCallable, Category = "ComboBox" )
	void AddOption( const FString& Option );
	/** Removes the first option with this text, and clears the selection if that was selected. Returns false if there is none. */
	UFUNCTION( BlueprintCallable, Category = "ComboBox" )
	bool RemoveOption( const FString& Option );
	/** Returns -1 if there is no such option. */
	UFUNCTION( BlueprintPure, Category = "ComboBox" )
	int32 FindOptionIndex( const FString& Option ) const;
	/** Returns an empty text for an index out of range. */
	UFUNCTION( BlueprintPure, Category = "ComboBox" )
	FString GetOptionAtIndex( int32 Index ) const;
	UFUNCTION( BlueprintPure, Category = "ComboBox" )
	int32 GetOptionCount() const { return Options.Num(); }
	UFUNCTION( BlueprintCallable, Category = "ComboBox" )
	void ClearOptions();
	UFUNCTION( BlueprintCallable, Category = "ComboBox" )
	void RefreshOptions();

	// --- Selection. These do nothing for an option that does not exist, or whose text is already selected ---

	UFUNCTION( BlueprintCallable, Category = "ComboBox" )
	void SetSelectedOption( const FString& Option ) { SetSelectedIndex( FindOptionIndex( Option ) ); }
	UFUNCTION( BlueprintCallable, Category = "ComboBox" )
	void SetSelectedIndex( int32 Index );
	UFUNCTION( BlueprintPure, Category = "ComboBox" )
	FString GetSelectedOption() const { return CurrentOptionPtr ? *CurrentOptionPtr : FString(); }
	/** Returns -1 if nothing is selected. */
	UFUNCTION( BlueprintPure, Category = "ComboBox" )
	int32 GetSelectedIndex() const;
	/** SelectedOption keeps its text while the widget is not built, and is selected again when it is. */
	UFUNCTION( BlueprintCallable, Category = "ComboBox" )
	void ClearSelection();
	UFUNCTION( BlueprintPure, Category = "ComboBox" )
	bool IsOpen() const;

private:
	/** The options at the beginning. */
	UPROPERTY( EditAnywhere, Category = "Content" )
	TArray<FString> DefaultOptions;

	UPROPERTY( EditAnywhere, Category = "Content" )
	FString SelectedOption;

public:
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Style" )
	FComboBoxStyle WidgetStyle;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Style" )
	FTableRowStyle ItemStyle;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Content" )
	FMargin ContentPadding = FMargin( 4.f, 2.f, 4.f, 2.f );

	/** The largest height of the menu, with its search field. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Content", AdvancedDisplay )
	float MaxListHeight = 450.f;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Content", AdvancedDisplay )
	bool HasDownArrow = true;

	/** For content; no code reads it. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Content", AdvancedDisplay )
	bool EnableGamepadNavigationMode = true;

	/** The font of an option without a widget of its own. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Style" )
	FSlateFontInfo Font;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Style" )
	FSlateColor ForegroundColor = FSlateColor( FLinearColor::Black );

	/** For content; no code reads it. The button can always have the focus. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Interaction" )
	bool bIsFocusable = true;

	/** Makes the widget of an option, for its row and for the closed button. An option for which it returns null is shown as plain text. */
	UPROPERTY( EditAnywhere, Category = "Events", meta = ( IsBindableEvent = "True" ) )
	FGenerateWidgetForString OnGenerateWidgetEvent;

	UPROPERTY( BlueprintAssignable, Category = "Events" )
	FOnSelectionChangedEvent OnSelectionChanged;

	UPROPERTY( BlueprintAssignable, Category = "Events" )
	FOnOpeningEvent OnOpening;

protected:
	TSharedRef<SWidget> RebuildWidget() override;

	virtual TSharedRef<SWidget> HandleGenerateWidget( TSharedPtr<FString> Item ) const;
	virtual void HandleSelectionChanged( TSharedPtr<FString> Item, ESelectInfo::Type SelectionType );
	virtual void HandleOpening() { OnOpening.Broadcast(); }

private:
	/** Shows an option on the closed button. */
	void UpdateOrGenerateWidget( TSharedPtr<FString> Item );

	TArray<TSharedPtr<FString>> Options;
	/** These two are null unless the widget has been built. */
	TSharedPtr<KRSSearchableComboBox> MyComboBox;
	TSharedPtr<SBox> ComboBoxContent;
	/** The selected element of Options, or null. */
	TSharedPtr<FString> CurrentOptionPtr;
	/** The version of the editor's objects with which this one was saved. */
	int32 mLoadedEditorObjectVersion = MAX_int32;
};
