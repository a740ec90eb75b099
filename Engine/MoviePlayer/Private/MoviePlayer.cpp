/*
 * Creates the one shared movie player on the first call.
 */
#include "MoviePlayer.h"

IGameMoviePlayer* GetMoviePlayer()
{
	static IGameMoviePlayer MoviePlayer;
	return &MoviePlayer;
}
