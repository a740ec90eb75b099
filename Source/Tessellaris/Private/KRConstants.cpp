/*
 * Binds fixed messages to entries of the Menus_UI string table, so their wording and translation
 * follow the table and depend on unchanged keys.
 */
#include "KRConstants.h"

const FText KRText::YouGotKicked = FText::FromStringTable( TEXT( "Menus_UI" ), TEXT( "Players/Messages/YouGotKicked" ) );
const FText KRText::SessionOfflineFallbackTitle = FText::FromStringTable( TEXT( "Menus_UI" ), TEXT( "Sessions/Errors/OfflineFallback/aTitle" ) );
const FText KRText::SessionOfflineFallbackBody = FText::FromStringTable( TEXT( "Menus_UI" ), TEXT( "Sessions/Errors/OfflineFallback/Body" ) );
