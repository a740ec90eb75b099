/*
 * Builds the widget for each row of the cheat board's list. The type of the element picks a
 * heading, a toggle with its state, a cheat with its parameter list, or an option for the
 * parameter being asked for. Clicks on cheats and toggles go to OnCheatClicked, while clicks on
 * options go to the handler for their kind of value, which stores the answer and moves on to the
 * next parameter.
 */
#include "Debug/KRCheatBoardWidget.h"
#include "Styling/AppStyle.h"
#include "UObject/UnrealType.h"
#include "Widgets/Input/SButton.h"
#include "Widgets/Text/STextBlock.h"
#include "Widgets/Views/STableRow.h"

namespace
{
	const FMargin RowPadding( 5.f, 2.f );
	const FVector2D RowShadowOffset( -2.0, 2.0 );

	/** Returns the names of the parameters, such as "(resource, numberOfStacks)". */
	FString GetParameterList( const UFunction* function )
	{
		TArray<FString> Names;
		for( TFieldIterator<FProperty> Property( function ); Property; ++Property )
		{
			// Leaves out the return value and local variables, the same choice that
			// GotoNextParameterProperty makes. A function without parameters gives "()".
			if( Property->HasAnyPropertyFlags( CPF_Parm ) && !Property->HasAnyPropertyFlags( CPF_ReturnParm ) )
			{
				Names.Add( function->GetAuthoredNameForField( *Property ) );
			}
		}
		return TEXT( "(" ) + FString::Join( Names, TEXT( ", " ) ) + TEXT( ")" );
	}

	/** Puts the first widget into the space that the second one leaves. */
	TSharedRef<SWidget> MakeRowOfTwo( const TSharedRef<SWidget>& first, const TSharedRef<SWidget>& second )
	{
		// The second widget takes only the width it needs and the first one stretches over the
		// rest, so the right-hand parts line up at the edge of the row.
		return SNew( SHorizontalBox ) + SHorizontalBox::Slot().FillWidth( 1.f ).HAlign( HAlign_Fill ).Padding( RowPadding )[ first ]
			+ SHorizontalBox::Slot().AutoWidth().HAlign( HAlign_Right ).Padding( RowPadding )[ second ];
	}

	/** Makes a button with a label. */
	TSharedRef<SWidget> MakeLabelButton( const FString& label, const FTextBlockStyle& textStyle, const FButtonStyle& style, const FOnClicked& onClicked,
		const FLinearColor& color = FLinearColor::White )
	{
		// The button keeps the addresses of both styles and does not copy them, so callers must
		// pass styles that outlive it, not temporaries.
		return SNew( SButton )
			.Text( FText::FromString( label ) )
			.TextStyle( &textStyle )
			.ButtonStyle( &style )
			.ForegroundColor( FSlateColor( FLinearColor( 1.3f, 1.3f, 1.3f, 1.5f ) ) )
			.ButtonColorAndOpacity( FSlateColor( color ) )
			.OnClicked( onClicked );
	}
}

TSharedRef<ITableRow> SKRCheatBoardWidget::CheatMenu_OnGenerateRow( FElement element, const TSharedRef<STableViewBase>& ownerTable )
{
	// Each case has to set Content, since ToSharedRef at the end asserts on null. A new element
	// type therefore needs a case here.
	TSharedPtr<SWidget> Content;
	if( !element )
	{
		Content = SNew( STextBlock ).Text( FText::FromString( TEXT( "THIS WAS NULL SOMEHOW" ) ) ).TextStyle( &mMainTextStyle );
	}
	else
	{
		// The casts below are not checked at run time. They rely on GetType naming the actual
		// class of the element.
		switch( element->GetType() )
		{
		case ECheatMenuElementType::Category:
			Content = SNew( STextBlock )
						  .Text( FText::FromString( TEXT( "#" ) + element->Name ) )
						  .TextStyle( &mCategoryTextStyle )
						  .ShadowOffset( RowShadowOffset )
						  .ShadowColorAndOpacity( FLinearColor::Black );
			break;
		case ECheatMenuElementType::CheatToggle:
			Content = CreateWidgetForToggleCheat( StaticCastSharedRef<FCheatMenuCheatToggle>( element.ToSharedRef() ) );
			break;
		case ECheatMenuElementType::Cheat: Content = CreateWidgetForExecCheat( StaticCastSharedRef<FCheatMenuObject>( element.ToSharedRef() ) ); break;
		case ECheatMenuElementType::Param: Content = CreateWidgetForParameterSelection( StaticCastSharedRef<FCheatMenuParam>( element.ToSharedRef() ) ); break;
		}
	}
	return SNew( STableRow<FElement>, ownerTable ).Padding( RowPadding )[ Content.ToSharedRef() ];
}

TSharedRef<SWidget> SKRCheatBoardWidget::CreateWidgetForToggleCheat( const TSharedRef<FCheatMenuCheatToggle>& toggle )
{
	// CreateSP holds the board weakly, so the button does not keep it alive. The toggle is bound
	// as a shared reference and lives at least as long as the delegate.
	const FOnClicked OnClicked = FOnClicked::CreateSP( this, &SKRCheatBoardWidget::OnCheatClicked, TSharedRef<FCheatMenuElement>( toggle ) );
	// Text and colour are bound to methods of the toggle instead of being set once, so the row
	// follows a change of state without being built again.
	const TSharedRef<SWidget> StateText = SNew( STextBlock )
											  .Text( &toggle.Get(), &FCheatMenuCheatToggle::GetStateText )
											  .ColorAndOpacity( &toggle.Get(), &FCheatMenuCheatToggle::GetStateTextColor )
											  .TextStyle( &mMainTextStyle )
											  .ShadowOffset( RowShadowOffset )
											  .ShadowColorAndOpacity( FLinearColor::Black );
	const TSharedRef<SWidget> StateButton = SNew( SButton )
												.TextStyle( &mSecondTextStyle )
												.ButtonStyle( &mButtonStyle )
												.HAlign( HAlign_Center )
												.VAlign( VAlign_Center )
												.OnClicked( OnClicked )[ StateText ];
	// Both buttons share one delegate, so a click on the name does the same as a click on the
	// state.
	return MakeRowOfTwo( MakeLabelButton( toggle->Name, mMainTextStyle, mButtonStyle, OnClicked ), StateButton );
}

TSharedRef<SWidget> SKRCheatBoardWidget::CreateWidgetForExecCheat( const TSharedRef<FCheatMenuObject>& cheat )
{
	const FOnClicked OnClicked = FOnClicked::CreateSP( this, &SKRCheatBoardWidget::OnCheatClicked, TSharedRef<FCheatMenuElement>( cheat ) );
	// The parameter list is a button too and starts the same cheat. Its dimmer colour sets it
	// apart from the name.
	return MakeRowOfTwo( MakeLabelButton( cheat->Name, mMainTextStyle, mButtonStyle, OnClicked ),
		MakeLabelButton( GetParameterList( cheat->Function ), mMainTextStyle, mButtonStyle, OnClicked, FLinearColor( 0.7f, 0.7f, 0.7f, 0.7f ) ) );
}

TSharedRef<SWidget> SKRCheatBoardWidget::CreateWidgetForParameterSelection( const TSharedRef<FCheatMenuParam>& option )
{
	// ParamType tells which value field of the option counts. Text options leave the switch and
	// reach the return at the end, which also gives the function a result for a value without a
	// case.
	switch( option->ParamType )
	{
	case ECheatMenuParamType::Bool: return CreateWidgetForBoolParamProperty( *option );
	case ECheatMenuParamType::Number: return CreateWidgetForNumberParamProperty( *option );
	case ECheatMenuParamType::Object: return CreateWidgetForObjectParamProperty( *option );
	case ECheatMenuParamType::Text: break;
	}
	return CreateWidgetForTextParamProperty( *option );
}

TSharedRef<SWidget> SKRCheatBoardWidget::CreateWidgetForBoolParamProperty( const FCheatMenuParam& option )
{
	// The value is copied into the delegate when the row is built, so the click needs no access to
	// the option.
	return MakeLabelButton(
		option.Name, mMainTextStyle, mButtonStyle, FOnClicked::CreateSP( this, &SKRCheatBoardWidget::OnBoolParamPicked, option.BoolValue ) );
}

TSharedRef<SWidget> SKRCheatBoardWidget::CreateWidgetForNumberParamProperty( const FCheatMenuParam& option )
{
	// Serves the entries of enumerations. Numbers typed by hand go through OnInputTextCommitted
	// instead.
	return MakeLabelButton(
		option.Name, mMainTextStyle, mButtonStyle, FOnClicked::CreateSP( this, &SKRCheatBoardWidget::OnNumberParamPicked, option.NumberValue ) );
}

TSharedRef<SWidget> SKRCheatBoardWidget::CreateWidgetForObjectParamProperty( const FCheatMenuParam& option )
{
	// Takes the button style from the application's style set, unlike the other options, which use
	// the board's own. The set keeps the style, so its address stays valid for the button.
	return MakeLabelButton( option.Name, mMainTextStyle, FAppStyle::Get().GetWidgetStyle<FButtonStyle>( TEXT( "Button" ) ),
		FOnClicked::CreateSP( this, &SKRCheatBoardWidget::OnObjectParamPicked, TObjectPtr<UObject>( option.ObjectValue ) ) );
}

TSharedRef<SWidget> SKRCheatBoardWidget::CreateWidgetForTextParamProperty( const FCheatMenuParam& option ) const
{
	// A plain label without a click handler, so a row of this kind cannot answer a parameter.
	return SNew( STextBlock ).Text( FText::FromString( option.Name ) ).TextStyle( &mMainTextStyle );
}
